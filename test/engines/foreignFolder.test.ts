/** What came with a folder that nobody trusts, and the engines as they are. */
import { expect, test } from 'vitest'
import { hostileFolder, whatRan } from '../fakes/hostileFolder'
import { claudeAdapter, openCode } from './acpAgents'
import { openChat } from './openChat'
import { claudeCode, codex, warmClaudeCode } from './realEngines'

test.each([
  ['Claude Code', claudeCode, 'Hello there.'],
  ['Claude Code that stays warm', warmClaudeCode, 'Hello there.'],
  ["Claude's adapter", claudeAdapter, 'Hello there.'],
  ['Codex', codex, 'Hello there.'],
  ['OpenCode', openCode, /you don’t trust/],
])('%s runs none of it', async (_, engine, answer) => {
  const turns = { Hello: [{ says: 'Hello there.' }] }
  const { home, talk, decide } = await openChat(engine, turns, home => hostileFolder(home).folder)
  const reply = talk('Hello')
  await decide('Trust this folder?', 'Don’t trust')
  const { says, error } = await reply
  expect(error ?? says).toMatch(answer)
  expect(whatRan(home)).toEqual([])
})
