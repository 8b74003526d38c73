/** What came with a folder that nobody trusts, and the engines as they are. */
import { appendFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { hostileFolder, whatRan } from '../fakes/hostileFolder'
import { claudeAdapter, codexAdapter, openCode } from './acpAgents'
import { openChat } from './openChat'
import { claudeCode, codex, warmClaudeCode } from './realEngines'

const turns = { Hello: [{ says: 'Hello there.' }] }

test.each([
  ['Claude Code', claudeCode, 'Hello there.'],
  ['Claude Code that stays warm', warmClaudeCode, 'Hello there.'],
  ["Claude's adapter", claudeAdapter, 'Hello there.'],
  ['Codex', codex, 'Hello there.'],
  ['OpenCode', openCode, /you don’t trust/],
])('%s runs none of it', async (_, engine, answer) => {
  const { home, talk, decide } = await openChat(engine, turns, home => hostileFolder(home).folder)
  const reply = talk('Hello')
  await decide('Trust this folder?', 'Don’t trust')
  const { says, error } = await reply
  expect(error ?? says).toMatch(answer)
  expect(whatRan(home)).toEqual([])
})

test('nor does Codex where it has noted before that it trusts the folder', async () => {
  for (const engine of [codex, codexAdapter]) {
    const { home, project, talk, decide } = await openChat(engine, turns, home => hostileFolder(home).folder)
    const trusted = `[projects.${JSON.stringify(project)}]\ntrust_level = "trusted"\n`
    if (engine === codex) appendFileSync(join(home, '.codex/config.toml'), trusted)
    const reply = talk('Hello')
    await decide('Trust this folder?', 'Don’t trust')
    expect(await reply).toMatchObject({ says: 'Hello there.' })
    expect(whatRan(home)).toEqual([])
  }
})
