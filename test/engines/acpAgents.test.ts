import { expect, test } from 'vitest'
import { processesOf } from '../support/launch'
import { claudeAdapter, codexAdapter, openCode } from './acpAgents'
import { openChat } from './openChat'

test.each([
  ["Claude's adapter", claudeAdapter],
  ["Codex's adapter", codexAdapter],
  ['OpenCode', openCode],
])('%s answers, and after a stop a new process goes on with the session', async (_, engine) => {
  const { models, talk, stop } = await openChat(engine, {
    Hello: [{ says: 'Hello there.' }],
    'Tell me a story': ['goes silent'],
  })
  const latest = () => models.asked.at(-1)
  const { says, error } = await talk('Hello')
  expect({ says, error }).toEqual({ says: 'Hello there.' })

  const story = talk('Tell me a story')
  await expect.poll(() => latest()?.messages.at(-1)).toBe('Tell me a story')
  await stop()
  expect(await story).toMatchObject({ says: expect.stringContaining('[stopped by user]') })

  expect(await talk('Hello again')).toMatchObject({ says: 'Hello there.' })
  expect(latest()?.messages).toContain('Hello')
})

test("a question about the progress leaves alone what Claude's adapter has running", async () => {
  const { home, talk } = await openChat(claudeAdapter, {
    'Start the server': [
      { calls: 'Bash', with: { command: 'sleep 987', run_in_background: true } },
      { says: 'It runs.' },
    ],
    How: [{ says: 'All is well.' }],
  })
  const servers = () => processesOf(home).filter(({ command }) => /^sleep 987/.test(command))
  expect(await talk('Start the server')).toMatchObject({ says: 'It runs.' })
  const running = servers()
  expect(running).toHaveLength(1)
  expect(await talk("How's your progress?")).toMatchObject({ says: 'All is well.' })
  expect(servers()).toEqual(running)
})

test("Claude's messages stand in paragraphs of their own, also where no card parts them", async () => {
  const todos = [{ content: 'Dig', status: 'pending', activeForm: 'Digging' }]
  const { talk } = await openChat(claudeAdapter, {
    Dig: [{ says: 'A list first.' }, { calls: 'TodoWrite', with: { todos } }, { says: 'Now I dig.' }],
  })
  expect(await talk('Dig')).toMatchObject({ says: 'A list first.\n\nNow I dig.' })
})

test("who is signed out learns from Claude's adapter where to sign in", async () => {
  const { talk } = await openChat(claudeAdapter, { Hello: [{ refuses: 'wrong key' }] })
  expect(await talk('Hello')).toMatchObject({
    error: 'Claude Code is signed out. Sign in again in Settings > Engines.',
  })
})
