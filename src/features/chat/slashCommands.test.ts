import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeBridge } from '../../../test/support/fakeIpc'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { slashCommandsFeature } from './slashCommands'

test('the goal comes before skills, skills before commands, and a trusted project’s before the person’s own', async () => {
  const [homeDir, project] = [temporaryFolder(), temporaryFolder()]
  const files = {
    [`${homeDir}/.nuvro/commands/review.md`]: 'Mine',
    [`${project}/.claude/commands/review.md`]: "---\r\nDescription: 'Ship it'\r\n---\r\nOurs",
    [`${project}/.nuvro/commands/Git/Commit.MD`]: '## Commit all\nNow',
    [`${project}/.nuvro/commands/goal.md`]: 'Not this',
    [`${project}/.nuvro/commands/prune.md`]: 'Nor this',
    [`${project}/.nuvro/commands/empty.md`]: ' \n',
  }
  for (const [file, text] of Object.entries(files)) {
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, text)
  }
  const { bridge, tarquen } = fakeBridge()
  let isTrusted = true
  slashCommandsFeature({
    bridge,
    places: { homeDir, isTrusted: async () => isTrusted },
    skills: {
      list: async () => [{ name: 'prune', description: '"Cut\n back"' }],
      read: async (_, name) =>
        name === 'prune' ? Promise.reject(new Error('large')) : { ok: true, found: false },
    },
  })

  expect((await tarquen.listSlashCommands(project)).commands.map(Object.values)).toEqual([
    ['goal', 'Start a goal with the selected local engine'],
    ['prune', 'Cut back'],
    ['git:commit', 'Commit all'],
    ['review', 'Ship it'],
  ])
  expect(await tarquen.readSlashSkill(project, '/Review')).toMatchObject({ found: true, content: 'Ours' })
  isTrusted = false
  expect(await tarquen.readSlashSkill(project, '/Review')).toMatchObject({ found: true, content: 'Mine' })
  expect(await tarquen.readSlashSkill(project, 'other')).toEqual({ ok: true, found: false })
  expect(await tarquen.readSlashSkill(project, 'prune')).toMatchObject({ ok: false })
  expect(await tarquen.listSlashCommands(`${join(project)}/..`)).toMatchObject({ ok: false, commands: [] })
})
