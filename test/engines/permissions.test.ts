import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openChat } from './openChat'
import { claudeCode, codex, codexTool } from './realEngines'

test('Codex does what it has to ask for only when the person agrees', async () => {
  const patch = '*** Begin Patch\n*** Add File: wine.txt\n+red\n*** End Patch'
  const command = { cmd: 'mkdir cellar', sandbox_permissions: 'require_escalated', justification: 'May I?' }
  const { project, talk } = await openChat(codex, {
    'Write a file': [codexTool('apply_patch', patch), { says: 'As you like.' }],
    'Make a folder': [codexTool('exec_command', command), { says: 'As you like.' }],
  })
  for (const [message, path, asked] of [
    ['Write a file', 'wine.txt', 'wine.txt\nred'],
    ['Make a folder', 'cellar', 'mkdir cellar'],
  ] as const) {
    for (const decision of ['decline', 'accept'] as const) {
      const reply = await talk(message, { decision })
      expect(reply).toMatchObject({ says: 'As you like.', asks: [expect.stringContaining(asked)] })
      expect(existsSync(join(project, path)), decision).toBe(decision === 'accept')
    }
  }
})

test('Claude Code changes nothing in a turn that only reads', async () => {
  const { project, models, talk } = await openChat(claudeCode, {
    'Write a file': [
      { calls: 'Write', with: { file_path: 'must.txt', content: 'red' } },
      { says: 'I may not.' },
    ],
  })
  expect(await talk('Write a file', { readOnly: true })).toMatchObject({ says: 'I may not.' })
  expect(models.asked.at(-1)?.results).toEqual([expect.stringContaining('No such tool')])
  expect(existsSync(join(project, 'must.txt'))).toBe(false)
})

test.each([codex, claudeCode])('$backend starts no teammate unless the person allows it', async engine => {
  const { project, models, talk, decide } = await openChat(engine, {
    'Hand it on': [engine.browse('team_handoff', { to: 'scout', ask: 'Dig' }), { says: 'As you like.' }],
  })
  mkdirSync(join(project, 'nuvro/team/scout'), { recursive: true })
  writeFileSync(join(project, 'nuvro/team/scout/MEMBER.md'), '# Scout\n')
  const reply = talk('Hand it on')
  await decide('Allow Nuvro action?', 'Cancel')
  expect(await reply).toMatchObject({ says: 'As you like.' })
  expect(models.asked.at(-1)?.results).toEqual([expect.stringContaining('The person said no')])
  expect(existsSync(join(project, '.nuvro/state/member-handoffs'))).toBe(false)
})
