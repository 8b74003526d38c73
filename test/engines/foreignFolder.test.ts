/** What came with a folder that nobody trusts, and the engines as they are. */
import { appendFileSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { hostileFolder, whatRan } from '../fakes/hostileFolder'
import { claudeAdapter, codexAdapter, openCode } from './acpAgents'
import { openChat } from './openChat'
import { claudeCode, codex, codexTool, warmClaudeCode } from './realEngines'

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

test('there, too, Codex writes without a question where the person’s own settings let it', async () => {
  const patch = '*** Begin Patch\n*** Add File: sun.txt\n+noon\n*** End Patch'
  const { home, talk, decide } = await openChat(
    codex,
    { 'Write a file': [codexTool('apply_patch', patch), { says: 'Written.' }] },
    home => hostileFolder(home).folder,
  )
  const settings = join(home, '.codex/config.toml')
  writeFileSync(settings, `sandbox_mode = "workspace-write"\n${readFileSync(settings, 'utf8')}`)
  const reply = talk('Write a file')
  await decide('Trust this folder?', 'Don’t trust')
  expect(await reply).toMatchObject({ says: 'Written.', tools: ['Edit'], asks: [] })
  expect(whatRan(home)).toEqual([])
})
