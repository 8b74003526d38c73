import { expect, test } from 'vitest'
import { northStarOf, repairMemberMission } from './missionRepair'

const profile = '---\nName: Ada\npersona: "Lady A"\ndescription: \'Water the beds\'\n---\n'
const repair = (missionText: string | null, memberText = profile) =>
  repairMemberMission({ missionText, memberText, slug: 'ada' })

test.each([
  ['## North Star\n<!-- why -->\n- Grow kale\n', 'ok', 'Grow kale'],
  ['## North Star\n\n## Jobs\n- Dig\n', 'none', ''],
  ['## North Star\n<!-- why -->\nDefine why Ada exists.\n', 'create', 'Water the beds'],
  ['# Mission\n<!--\nlater\n-->\n', 'create', 'Water the beds'],
  [null, 'create', 'Water the beds'],
])('the mission file %j gets "%s"', (text, action, northStar) => {
  const repaired = repair(text)
  expect(repaired).toMatchObject({ action, northStar })
  expect(northStarOf(repaired.text)).toBe(northStar)
  if (action === 'create') expect(repaired.text).toContain("stay inside Lady A's identity")
  else expect(repaired.text).toBe(text)
})

test('what a person wrote only gets its heading, and no purpose is made up', () => {
  expect(repair('# Ada\n<!--\nnote\n-->\n  Grow kale\nand beans.\n\nMore')).toEqual({
    action: 'heading',
    text: '# Ada\n<!--\nnote\n-->\n## North Star\n\n  Grow kale\nand beans.\n\nMore',
    northStar: 'Grow kale and beans.',
  })
  expect(repair('# Mission\n', '---\nname: Ada\n---')).toEqual({
    action: 'none',
    text: '# Mission\n',
    northStar: '',
  })
})
