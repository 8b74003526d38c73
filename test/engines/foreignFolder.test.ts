/** What came with a folder that nobody trusts, and the engines as they are. */
import { expect, test } from 'vitest'
import { hostileFolder } from '../fakes/hostileFolder'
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
  let hostile: ReturnType<typeof hostileFolder> | undefined
  const { app, talk } = await openChat(engine, { Hello: [{ says: 'Hello there.' }] }, home => {
    hostile = hostileFolder(home)
    return hostile.folder
  })
  const reply = talk('Hello')
  const question = await app().otherWindow('Trust this folder?')
  await question.getByRole('button', { name: 'Don’t trust' }).click({ noWaitAfter: true })
  const { says, error } = await reply
  expect(error ?? says).toMatch(answer)
  expect(hostile?.ran()).toEqual([])
})
