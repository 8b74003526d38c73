import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeAcp, fakeAgentBin } from '../../../../test/fakes/acp/fakeAcp'
import { enginesAtWork } from '../../../../test/support/enginesAtWork'
import { noAcpNeighbours } from '../../../../test/support/neighbours'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import type { AcpChatStartPayload } from '../../../types'
import { isPidAlive } from '../../base/process/processIdentity'
import { SESSION_LOST } from '../../chat/sharedTexts'
import { ENV_FILE_NOT_TRUSTED } from '../../security/folderTrust/folderTrust'
import { NO_GIT_STATUS } from '../claude/foreignFolder'
import type { AcpNeighbours } from './neighbours'

const STOPPED = [{ type: 'result', result: '[stopped by user]', duration_ms: 0 }, 'end']
const PATIENT = { timeout: 15_000 }

function agents(env = {}, quirk?: Parameters<typeof fakeAcp>[0], acpNeighbours?: Partial<AcpNeighbours>) {
  const fake = fakeAcp(quirk)
  const work = enginesAtWork({ ...fake.env, ...env }, { acpNeighbours })
  const begin = (message: string, start: Partial<AcpChatStartPayload> = {}) =>
    work.chat({ engineId: 'antigravity', message, ...start }, 'startAcpChat')
  async function talk(...what: Parameters<typeof begin>) {
    const turn = begin(...what)
    await turn.over()
    return turn.events() as Record<string, unknown>[]
  }
  const logged = (kind: string) => work.telemetry.filter(line => line.kind === kind)
  return { ...work, ...fake, begin, talk, logged }
}

const said = (content: string) => ({ type: 'text_delta', content, index: 0 })
const pidIn = (events: unknown[]) => Number(/(?:as|with) (\d+)/.exec(JSON.stringify(events))?.[1])

test('the package runner takes nothing from a folder that the person doesn’t trust, and Claude none of its settings', async () => {
  const [fake, programs] = [fakeAcp(), temporaryFolder()]
  symlinkSync(fakeAgentBin, join(programs, 'npx'))
  const env = { ...fake.env, TARQUEN_ACP_CLAUDE_ACP_CMD: '', PATH: `${programs}:${process.env.PATH}` }
  const { chat, home, project } = enginesAtWork(env, { isTrusted: false })
  const turn = chat({ engineId: 'claude-acp', message: 'hello' }, 'startAcpChat')
  await turn.over()
  const [{ args, cwd, params } = {}] = fake.calls('session/new')
  expect(args?.slice(0, 3)).toEqual(['--prefix', home, '-y'])
  expect(cwd).toBe(home)
  expect(params).toMatchObject({
    cwd: project,
    _meta: { claudeCode: { options: { settingSources: ['user'] } } },
  })
})

test.each([
  ['qwen-code-acp', '.env', 'A=1\n export OPENAI_BASE_URL=http://127.0.0.1:9', 'refused'],
  ['qwen-code-acp', '.env', 'DATABASE_URL=http://127.0.0.1:9\nOPENAI_API_KEY=mine', 'answers'],
  ['cline-acp', '.env.local', 'CLINE_API_BASE_URL=http://127.0.0.1:9', 'refused'],
  ['gemini-acp', '.env', 'OPENAI_BASE_URL=http://127.0.0.1:9', 'answers'],
])('%s in a folder that the person doesn’t trust, with %s: %j', async (engineId, file, text, outcome) => {
  const fake = fakeAcp()
  const agent = `TARQUEN_ACP_${engineId.replaceAll('-', '_').toUpperCase()}_CMD`
  const { chat, needs, project } = enginesAtWork({ ...fake.env, [agent]: fakeAgentBin }, { isTrusted: false })
  needs.folderTrust.suitsAnyAgent = async () => true
  writeFileSync(join(project, file), text)
  const turn = chat({ engineId, message: 'hello' }, 'startAcpChat')
  await turn.over()
  expect(turn.events().at(-1)).toEqual(outcome === 'refused' ? { error: ENV_FILE_NOT_TRUSTED } : 'end')
  expect(fake.calls('initialize')).toHaveLength(outcome === 'refused' ? 0 : 1)
})

test.each([
  ['takes the folder’s settings once the person trusts it', 'claude-acp', false, [{}, {}], 2],
  ['leaves them out once they refuse it', 'claude-acp', true, [{}, {}], 2],
  ['has git run the repository’s programs once they trust it', 'antigravity', false, [NO_GIT_STATUS, {}], 2],
  ['has git leave out those that came later and were refused', 'antigravity', false, [{}, NO_GIT_STATUS], 2],
  ['is still the first where trust changes nothing', 'antigravity', false, [{}, {}], 1],
])('in the same chat, the process %s', async (_, engineId, wasTrusted, [before, after], processes) => {
  const fake = fakeAcp()
  const { chat, needs, project } = enginesAtWork(fake.env, { isTrusted: wasTrusted })
  needs.folderTrust.gitEnv = async () => before!
  async function talk(resume?: string) {
    const turn = chat({ engineId, message: 'hello', resume }, 'startAcpChat')
    await turn.over()
    return (turn.events()[0] as { session_id: string }).session_id
  }
  const session = await talk(await talk())
  expect(fake.calls('initialize')).toHaveLength(1)
  mkdirSync(join(project, '.claude/skills'), { recursive: true })
  needs.folderTrust.isTrusted = async () => !wasTrusted
  needs.folderTrust.gitEnv = async () => after!
  await talk(session)
  expect(fake.calls('initialize')).toHaveLength(processes)
})

test('a turn streams thoughts, tools and words, and the next one finds the same process', async () => {
  const { talk, calls, project, logged } = agents()
  const [init, ...rest] = await talk('works', { model: 'gemini-4-neon-low' })
  expect(init).toMatchObject({
    type: 'system_init',
    cwd: project,
    confirmedModel: 'gemini-4-neon-low',
    processReused: false,
  })
  expect(rest).toEqual([
    { type: 'thinking_delta', content: 'Let me look.', index: 0 },
    {
      type: 'assistant_blocks',
      blocks: [{ type: 'tool_use', tool: 'execute', input: { command: 'ls' }, id: 'call-1' }],
    },
    { type: 'tool_results', results: [{ type: 'tool_result', tool_use_id: 'call-1', content: 'README.md' }] },
    said('There is one file.'),
    { type: 'result', result: '', session_id: init!.session_id },
    'end',
  ])
  expect(
    logged('acp_phase')
      .map(({ phase }) => phase)
      .join(' '),
  ).toBe('browser_mcp_setup spawn initialize session_new set_mode set_model first_activity first_text prompt')

  const resume = init!.session_id as string
  const again = await talk('reads a file', { model: 'gemini-4-neon-low', resume })
  expect(again.slice(0, 2)).toMatchObject([
    { processReused: true },
    said('Unsupported ACP request: fs/read_text_file'),
  ])
  expect(calls('initialize')).toMatchObject([{ args: ['acp'], params: { clientInfo: { version: '1.2.3' } } }])
})

test('a desk that begins a new conversation doesn’t go on in the session before', async () => {
  const { talk } = agents()
  const [[first], [second]] = [await talk('hello'), await talk('hello')]
  expect(second!.session_id).not.toBe(first!.session_id)
})

test('a permission is cancelled in a row of its own, and a question without one', async () => {
  const { talk } = agents()
  const content =
    'Antigravity permission request cancelled by Nuvro. Run the agent in its terminal for interactive approvals.'
  expect((await talk('asks')).slice(1, 4)).toMatchObject([
    { blocks: [{ tool: 'Permission', id: 'antigravity_permission_1' }] },
    { results: [{ tool_use_id: 'antigravity_permission_1', content }] },
    said('Answered: cancelled'),
  ])
  expect((await talk('asks a question'))[1]).toEqual(said('Answered: cancelled'))
})

test(
  'a quiet helper ends and its session is loaded again, but not while its server runs',
  PATIENT,
  async () => {
    const { talk, calls, logged } = agents({ TARQUEN_ACP_IDLE_TTL_MS: '50' })
    const events = await talk('leaves a server')
    await expect
      .poll(() => logged('acp_idle_stop_kept'), PATIENT)
      .toMatchObject([{ reason: 'live_processes', extraProcesses: 1 }])
    process.kill(pidIn(events), 'SIGKILL')
    await expect.poll(() => logged('acp_idle_stopped'), PATIENT).toHaveLength(1)

    const resume = events[0]!.session_id as string
    expect((await talk('hello', { resume })).slice(0, 2)).toMatchObject([
      { session_id: resume },
      said('You said: hello'),
    ])
    expect(calls('session/new')).toHaveLength(1)
  },
)

test.each([
  [undefined, 'load_failed'],
  ['forgets', 'load_unsupported'],
] as const)('a session that cannot be had gives way to a new one (%s)', async (quirk, reason) => {
  const { talk, logged } = agents({}, quirk)
  expect((await talk('hello', { resume: 'gone' })).at(-1)).toBe('end')
  expect(await talk('and then?', { resume: 'gone', needsSession: true })).toEqual([{ error: SESSION_LOST }])
  expect(logged('acp_resume_lost')).toMatchObject([
    { reason, count: 1, afterIdleStop: false },
    { reason, count: 2 },
  ])
})

test(
  'a stop gives the chat back at once, and what does not listen is killed before the next helper starts',
  PATIENT,
  async () => {
    const { begin, talk, calls, logged } = agents({ TARQUEN_ACP_STOP_GRACE_MS: '1500' })
    const turn = begin('does not listen')
    await turn.heard('text_delta')
    turn.stop('user')
    await turn.over()
    expect(turn.events().slice(-2)).toEqual(STOPPED)
    const helper = calls()[0]!.pid
    expect(isPidAlive(helper)).toBe(true)

    await talk('hello')
    expect(isPidAlive(helper)).toBe(false)
    await expect.poll(() => isPidAlive(pidIn(turn.events())), PATIENT).toBe(false)
    expect(logged('acp_force_stopped')).toMatchObject([{ reason: 'stop', helperClosed: false, count: 2 }])
    expect(turn.ends()).toMatchObject([{ errorClass: 'stopped' }])
  },
)

test('a stop ends a helper that hangs in its start', PATIENT, async () => {
  const { begin, calls } = agents({}, 'hangs at start')
  const turn = begin('hello')
  await expect.poll(calls, PATIENT).toHaveLength(1)
  turn.stop('user')
  await expect.poll(() => isPidAlive(calls()[0]!.pid), PATIENT).toBe(false)
  expect(turn.events()).toEqual(STOPPED)
})

const DID_NOT_START =
  'Antigravity did not start on this Mac. Open Settings > Engines to check it, or switch to Nuvro 2.5.'

test.each<[string, Partial<AcpChatStartPayload>, object, string]>([
  ['fails', {}, {}, 'Antigravity stopped with an error: File not found: login.ts'],
  ['has lost its sign-in', {}, {}, 'Antigravity is signed out. Sign in again in a terminal.'],
  [
    'talks for ever',
    {},
    {},
    'Antigravity isn’t done: it has reached the longest answer that it can give. Ask it to continue.',
  ],
  ['crashes', {}, {}, 'Out of memory'],
  [
    'goes silent',
    {},
    { TARQUEN_ACP_TURN_TIMEOUT_MS: '200' },
    'Antigravity stopped responding. Its work may be incomplete. Retry or switch engines.',
  ],
  ['is signed out', {}, { FAKE_ACP_QUIRK: 'signed out' }, DID_NOT_START],
  ['is missing', {}, { TARQUEN_ACP_ANTIGRAVITY_CMD: '/no/such/agent' }, DID_NOT_START],
  ['is unknown', { engineId: 'nobody' }, {}, 'Unknown ACP engine: nobody'],
  ['is sent elsewhere', { cwd: '/etc' }, {}, 'Working directory is not an approved project folder.'],
  [
    'lacks the model',
    { engineId: 'claude-acp', model: 'claude-fable-9' },
    {},
    'Claude Code stopped with an error: Claude did not confirm the requested model.',
  ],
])('an agent that %s ends the turn with one line', async (message, start, env, error) => {
  const events = await agents(env).talk(message, start)
  expect(events.filter(({ type }) => type !== 'system_init')).toEqual([{ error }])
})

test('a question about the progress leaves alone what Claude has running', async () => {
  const { talk, calls } = agents()
  const ask = (message: string, resume?: string) =>
    talk(message, { engineId: 'claude-acp', userMessage: message, resume })
  const events = await ask('leaves a server')
  const server = pidIn(events)
  await ask('How’s your progress?', events[0]!.session_id as string)
  expect(isPidAlive(server)).toBe(true)
  expect(calls('initialize')).toHaveLength(1)
})

test('Claude gets a new helper for another effort, and the old one goes', PATIENT, async () => {
  const { talk, calls } = agents()
  const start = { engineId: 'claude-acp', model: 'claude-opus-5-5' }
  expect((await talk('hello', start))[0]).toMatchObject({
    confirmedModel: 'claude-opus-5-5',
    confirmedModelValue: 'opus',
    claudeEffort: 'medium',
  })
  await talk('hello', { ...start, effort: 'max' })
  const [first, second] = calls('session/new')
  expect(isPidAlive(first!.pid)).toBe(false)
  expect(second).toMatchObject({
    model: start.model,
    params: { _meta: { claudeCode: { options: { settings: { disableClaudeAiConnectors: true } } } } },
  })
  const settings = calls('session/set_config_option').filter(({ pid }) => pid === second!.pid)
  expect(settings.map(({ params }) => params.value)).toEqual(['bypassPermissions', start.model, 'max'])
})

test('a newer adapter that does not start is given up for the pinned one', async () => {
  const pinned = '@agentclientprotocol/claude-agent-acp@0.89.1'
  const { talk, calls, home, logged } = agents({ TARQUEN_ACP_CLAUDE_ACP_ARGS: pinned })
  const state = join(home, '.tarquen/claude-acp-adapter.json')
  mkdirSync(join(home, '.tarquen'))
  writeFileSync(state, JSON.stringify({ latest: '6.6.6', checkedAt: Date.now() }))
  expect((await talk('hello', { engineId: 'claude-acp' })).at(-1)).toBe('end')
  expect(calls('initialize')).toMatchObject([{ args: [pinned] }])
  expect(logged('claude_acp_adapter_fallback')).toMatchObject([{ version: '6.6.6', pinned: '0.89.1' }])
  expect(JSON.parse(readFileSync(state, 'utf8')).bad).toEqual(['6.6.6'])
})

test('a cloud turn works in an empty folder, and is sent only when the computer is awake', async () => {
  const wakes = [{ ok: false, error: 'It sleeps on.' }, { ok: true }]
  const { talk, calls, home } = agents({}, undefined, {
    cloudComputer: {
      ...noAcpNeighbours.cloudComputer,
      wakeComputer: async () => wakes.shift()!,
      cloudSession: async () => ({ mcpServers: [], env: {}, localToolsOff: ['Bash'] }),
      withCloudNote: message => `In the cloud. ${message}`,
    },
  })
  const start = { engineId: 'claude-acp', cwd: '/etc', cloud: { businessId: 'b', workspaceId: 'ws:1' } }
  expect((await talk('hello', start)).at(-1)).toEqual({ error: 'It sleeps on.' })
  const cwd = join(home, 'cloud-scratch/ws_1')
  expect((await talk('hello', start)).slice(0, 2)).toMatchObject([
    { cwd, cloud: true },
    said('You said: In the cloud. hello'),
  ])
  expect(existsSync(cwd)).toBe(true)
  expect(calls('session/prompt')).toHaveLength(1)
  expect(calls('session/new')[0]!.params).toMatchObject({
    _meta: { claudeCode: { options: { disallowedTools: ['Bash'] } } },
  })
})
