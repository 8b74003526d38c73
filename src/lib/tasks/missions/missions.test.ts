import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { writeTree } from '../../../../test/support/cloudFolders/trees'
import { documentStore } from '../../../../test/support/documentStore'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createMemberMissionRepair } from './memberMission'
import { missionCadenceSeconds, missionRunOptions } from './runOptions'

test.each([
  [undefined, { maxTicks: 1, maxWallSeconds: 900 }],
  [
    { maxWall: 100_000, cadence: '15min' },
    { maxTicks: 96, maxWallSeconds: 86_400 },
  ],
  [
    { maxWallSeconds: '', maxTicks: '2.9', label: ' ' },
    { maxTicks: 2, maxWallSeconds: 60 },
  ],
])('the options %j', (asked, limits) => {
  expect(missionRunOptions(asked)).toEqual(limits)
})

test('a cadence in seconds', () => {
  expect(['2H', '90s', '0s', '15 m'].map(missionCadenceSeconds)).toEqual([7200, 90, null, null])
})

test('a member without a mission gets one from its role, and says so once', async () => {
  const root = temporaryFolder()
  writeTree(root, { 'nuvro/team/ada/MEMBER.md': '---\ndescription: Keep the beans alive all summer.\n---\n' })
  const postMemberNote = vi.fn().mockRejectedValue(new Error('The desk is away.'))
  const ensure = createMemberMissionRepair({ changeMarkdown: documentStore().changeMarkdown, postMemberNote })
  expect([(await ensure(root, 'ada')).action, (await ensure(root, 'ada')).action]).toEqual(['create', 'ok'])
  expect(readFileSync(join(root, 'nuvro/team/ada/MISSION.md'), 'utf8')).toContain('Keep the beans alive')
  expect(postMemberNote.mock.calls).toEqual([
    [
      root,
      'ada',
      expect.stringContaining('I wrote one from my role: "Keep the beans'),
      'member_mission_note',
    ],
  ])
})
