/** Real agents that speak the Agent Client Protocol, each started in place of a row of the engine table. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { programPath } from '../../tools/installedEngines.mjs'
import { processesOf } from '../support/launch'
import { openChat } from './openChat'
import { type ChatEngine, claudeCode, codex } from './realEngines'

const claudeAdapter: ChatEngine = {
  backend: 'claude-acp',
  start: 'startAcpChat',
  connect: (...where) => ({
    ...claudeCode.connect(...where),
    // It wants a newer Node.js than the application does.
    TARQUEN_ACP_CLAUDE_ACP_CMD: programPath('node'),
    TARQUEN_ACP_CLAUDE_ACP_ARGS: JSON.stringify([programPath('claude-agent-acp')]),
  }),
}

const codexAdapter: ChatEngine = {
  backend: 'codex-acp',
  start: 'startAcpChat',
  connect: (...where) => ({
    ...codex.connect(...where),
    TARQUEN_ACP_CODEX_ACP_CMD: programPath('codex-acp'),
  }),
}

const openCode: ChatEngine = {
  backend: 'gemini-acp',
  start: 'startAcpChat',
  connect(modelsUrl, home) {
    const here = {
      npm: '@ai-sdk/anthropic',
      options: { baseURL: `${modelsUrl}/v1`, apiKey: 'any' },
      models: { one: {} },
    }
    const settings = { provider: { here }, model: 'here/one', agent: { title: { disable: true } } }
    const file = join(home, 'opencode.json')
    writeFileSync(file, JSON.stringify(settings))
    return {
      OPENCODE_CONFIG: file,
      OPENCODE_DISABLE_MODELS_FETCH: '1',
      OPENCODE_DISABLE_DEFAULT_PLUGINS: '1',
      TARQUEN_ACP_GEMINI_ACP_CMD: programPath('opencode'),
      TARQUEN_ACP_GEMINI_ACP_ARGS: 'acp',
    }
  },
}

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
  expect(await story).toMatchObject({ says: '[stopped by user]' })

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
