import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { refuse, silence } from '../../../../test/fakes/backend/answers'
import { cursorAtWork } from '../../../../test/support/cursorAtWork'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import type { CursorAgentMaker, CursorAgentRun } from './sdk/cursorSdk'

const FAKE = { TARQUEN_FAKE_CURSOR_SDK: '1' }
const REQUEST = 'POST /api/cursor/local-runs/request'
const CLAIM = 'POST /api/cursor/local-runs/claim'
const STOPPED = [{ result: '[stopped by user]' }, 'end']
const WORKSPACE = { workspaceKind: 'cloud', businessId: 'acme', workspaceId: 'main' } as const

function scriptedAgent(
  events: object[],
  result: Awaited<ReturnType<CursorAgentRun['wait']>>,
  agentId = 'agent-1',
) {
  const run = {
    agentId,
    async *stream() {
      yield* events
    },
    wait: async () => result,
    cancel: async () => {},
  }
  const agent = { agentId, send: vi.fn(async () => run), close: vi.fn() }
  return { ...agent, create: vi.fn(async () => agent) }
}

const refusing = (error: object): CursorAgentMaker => ({
  create: () => Promise.reject(Object.assign(new Error('no'), error)),
})

function promptLog() {
  const file = join(temporaryFolder(), 'new/log.jsonl')
  const entries = () =>
    readFileSync(file, 'utf8')
      .trim()
      .split('\n')
      .map(line => JSON.parse(line))
  return { env: { ...FAKE, TARQUEN_FAKE_CURSOR_PROMPT_LOG: file }, entries }
}

test('a local run is requested, claimed, streamed and completed', async () => {
  const shell = { type: 'tool_call', name: 'shell', args: { command: 'ls' } }
  const agent = scriptedAgent(
    [
      { type: 'thinking', text: 'Hm.' },
      { ...shell, status: 'running' },
      { ...shell, status: 'completed', result: 'x'.repeat(5000) },
      { type: 'tool_call', call_id: 'c', name: 'read', args: { path: 'a.md' }, status: 'running' },
      { type: 'tool_call', call_id: 'c', name: 'read', status: 'error' },
      { type: 'assistant', message: { content: [{ type: 'text', text: 'Done.' }, { type: 'tool_use' }] } },
    ],
    { id: 'sdk-run', status: 'finished', durationMs: 7 },
  )
  const lane = await cursorAtWork({ CURSOR_API_KEY: 'own' }, agent)
  lane.backend.next(CLAIM, {
    claimed: true,
    run: { cursorApiKey: 'lent', message: 'Hi!', workspace_path: '/etc' },
  })
  await lane.say('hello', { model: 'gpt-5.5-high' })

  expect(lane.calls(REQUEST)).toMatchObject([{ message: 'hello', desktop_id: 'tarquen:My-Mac--2-' }])
  expect(agent.create.mock.calls.flat()).toMatchObject([
    { apiKey: 'lent', model: { id: 'gpt-6-astra' }, local: { cwd: lane.project, settingSources: [] } },
  ])
  expect(agent.send).toHaveBeenCalledWith('Hi!', { local: { force: true } })
  expect(lane.events()).toMatchObject([
    { type: 'system_init', cursor_auth_source: 'backend', execution_target: 'desktop_direct' },
    { type: 'thinking_delta', content: 'Hm.' },
    { blocks: [{ tool: 'Bash', id: 'cursor_0', input: { command: 'ls', file_path: '' } }] },
    { results: [{ tool_use_id: 'cursor_0', content: `"${'x'.repeat(1999)}` }] },
    { blocks: [{ tool: 'Read', id: 'c', input: { file_path: 'a.md' } }] },
    { results: [{ tool_use_id: 'c', is_error: true }] },
    { type: 'text_delta', content: 'Done.' },
    { type: 'result', result: 'Done.' },
    'end',
  ])
  expect(await lane.completions()).toEqual([
    { run_id: 'run-r1', status: 'finished', duration_ms: 7, tool_calls: 2, output_chars: 5 },
  ])
  expect(agent.close).toHaveBeenCalledOnce()
})

test('the self-test writes down no credential', async () => {
  const log = promptLog()
  const lane = await cursorAtWork({
    ...log.env,
    TARQUEN_FAKE_CURSOR_LOCAL_QUEUE: '1',
    CURSOR_API_KEY: 'secret',
  })
  await lane.say('hello')
  expect(lane.events().slice(-2)).toMatchObject([{ result: 'FAKE_CURSOR_OK' }, 'end'])
  expect(log.entries()).toMatchObject([{ type: 'create' }, { type: 'send', prompt: 'hello' }])
  expect(JSON.stringify(log.entries())).not.toContain('secret')
  expect(lane.backend.requests).toEqual([])
})

test('an older backend gets the older preset, and only counts the run', async () => {
  const lane = await cursorAtWork({ CURSOR_API_KEY: 'own' }, scriptedAgent([], { status: 'finished' }))
  lane.backend.next(REQUEST, refuse(400, 'Unsupported Cursor model preset'), refuse(404, 'Not found'))
  await lane.say('hello')
  expect(lane.calls(REQUEST).map(({ model }) => model)).toEqual(['composer-2-5-fast', 'composer-2-fast'])
  expect(lane.events()[0]).toMatchObject({ cursor_auth_source: 'local_env' })
  expect(await lane.completions()).toMatchObject([{ run_id: 'counted-r1', status: 'finished' }])
})

const idle = () => scriptedAgent([], {})

test.each([
  ['a refused claim', idle(), refuse(404, 'Gone'), 'Nuvro Code error: Gone'],
  ['a claim of another', idle(), { claimed: false }, 'this Desktop could not claim it.'],
  ['no credits', idle(), refuse(402, 'insufficient_credits'), 'Your credits for Nuvro Code are used up.'],
  ['no credential', idle(), { claimed: true, run: {} }, 'needs a backend Cursor credential'],
  [
    'a bad credential',
    refusing({ name: 'CursorSdkError', status: 401 }),
    undefined,
    'a valid Cursor credential.',
  ],
  [
    'no network',
    refusing({ name: 'NetworkError', isRetryable: true }),
    undefined,
    'could not start (retryable): no',
  ],
  [
    'a cloud agent',
    scriptedAgent([], {}, 'bc-1'),
    undefined,
    'expected local (agent-*), got "bc-1" (looks like cloud',
  ],
  [
    'a run without a word',
    scriptedAgent([], { status: 'error', error: { message: 'Busy' } }),
    undefined,
    'error: Busy',
  ],
])('%s fails the turn and completes its meter', async (_, agent, claim, line) => {
  const lane = await cursorAtWork({}, agent)
  if (claim) lane.backend.next(CLAIM, claim)
  await lane.say('hello')
  const error = expect.stringContaining(line)
  expect(lane.events().at(-1)).toEqual(error)
  expect(await lane.completions()).toMatchObject([{ run_id: 'run-r1', status: 'error', error }])
})

test('a run that breaks off after some words says why', async () => {
  const words = { type: 'assistant', message: { content: [{ type: 'text', text: 'First, ' }] } }
  const lane = await cursorAtWork({}, scriptedAgent([words], { status: 'error', error: { message: 'Busy' } }))
  await lane.say('hello')
  expect(lane.events().slice(-3)).toMatchObject([
    { type: 'result', result: 'First, ' },
    { result: 'Nuvro Code error: Busy', is_error: true },
    'end',
  ])
})

test.each([
  ['an unapproved folder', {}, { cwd: '/etc' }, 'not an approved project folder'],
  ['an old Node.js', {}, {}, 'could not start: it needs Node.js 22.13 or newer'],
  ['an unbound workspace', {}, { workspaceKind: 'cloud' }, 'missing business_id, workspace_id.'],
  ['a business that climbs', {}, { ...WORKSPACE, businessId: '..' }, 'missing business_id.'],
  ['nobody signed in, here', FAKE, {}, 'Sign in to Nuvro before using Nuvro Code Fast.'],
  ['nobody signed in, there', FAKE, WORKSPACE, 'Sign in to Nuvro to use Nuvro Code Fast.'],
] as const)('%s ends before the backend is asked', async (name, env, start, line) => {
  const lane = await cursorAtWork(env)
  if (name.startsWith('nobody')) lane.person.token = ''
  await lane.say('hello', start)
  expect([lane.events(), lane.backend.requests]).toEqual([[expect.stringContaining(line)], []])
})

test.each(['stop', 'quit'] as const)('a %s cancels the run, and the lane says no more', async ending => {
  const log = promptLog()
  const lane = await cursorAtWork({ ...log.env, TARQUEN_FAKE_CURSOR_STREAM_DELAY_MS: '60000' })
  const turn = lane.say('hello')
  await expect.poll(lane.events, { timeout: 10_000 }).toHaveLength(1)
  lane[ending]()
  await turn
  expect(lane.events().slice(1)).toMatchObject(ending === 'stop' ? STOPPED : [])
  await expect.poll(() => log.entries().map(({ type }) => type)).toEqual(['create', 'send', 'cancel'])
  if (ending === 'stop')
    expect(await lane.completions()).toMatchObject([{ status: 'aborted', error: 'stopped by user' }])
})

test('a stop while the run is handed out starts no agent, and closes the run', async () => {
  const agent = idle()
  const lane = await cursorAtWork({}, agent)
  lane.backend.next(REQUEST, response => {
    lane.stop()
    response.end('{"run_id":"late"}')
  })
  await lane.say('hello')
  expect(lane.events()).toMatchObject(STOPPED)
  expect(agent.create).not.toHaveBeenCalled()
  expect(await lane.completions()).toMatchObject([{ run_id: 'late', status: 'aborted' }])
})

test('with the local SDK off the turn explains itself, and is not moved', async () => {
  const lane = await cursorAtWork({ TARQUEN_CURSOR_LOCAL_SDK: 'off' })
  await lane.say('hello')
  expect(lane.events().slice(-3)).toMatchObject([
    { receipt: { status: 'blocked' } },
    { result: expect.stringContaining('cannot be moved to cloud scratch'), is_error: true },
    'end',
  ])
  expect(lane.telemetry.at(-1)).toMatchObject({ kind: 'turn_end', error: 'local_cursor_runtime_unavailable' })
})

test('a scratch turn gets no hints, and outlasts a bad gateway', async () => {
  const lane = await cursorAtWork()
  lane.backend.next('POST /api/cursor/turn', refuse(502, 'Bad gateway'))
  await lane.say('TRQ-42', { workspaceExecutionTarget: 'cloud_scratch' })
  expect(lane.events()).toMatchObject([
    { session_id: 'cloud-cursor-r1' },
    { type: 'text_start' },
    { content: 'Scratch heard: TRQ-42' },
    { receipt: { workspace: 'backend_scratch', success: true } },
    { type: 'result' },
    'end',
  ])
})

test("a cloud project's turn runs on its computer, where it can be stopped", async () => {
  const lane = await cursorAtWork()
  lane.backend.next('GET /api/business/acme/chat/stream', silence({ type: 'text_start', index: 0 }))
  const turn = lane.say('hello', WORKSPACE)
  await expect.poll(lane.events, { timeout: 10_000 }).toHaveLength(3)
  lane.stop()
  await turn
  expect(lane.calls('/acme/chat')).toEqual([
    { message: 'hello', workspace_id: 'main', session_id: 't1', worker: 'claude', max_turns: 25 },
  ])
  expect(lane.events().slice(1)).toMatchObject([{ business_id: 'acme' }, { type: 'text_start' }, ...STOPPED])
})
