import { rmSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { brokenClaude, fakeClaude } from '../../../../test/fakes/claude/fakeClaude'
import { enginesAtWork } from '../../../../test/support/enginesAtWork'
import { processesOf } from '../../../../test/support/launch'
import { noEngineNeighbours } from '../../../../test/support/neighbours'
import { normalizeClaudeEvent } from './claudeEvents'

const STOPPED = [{ type: 'result', result: '[stopped by user]', duration_ms: 0 }, 'end']

const writes = (content: string) => [
  { type: 'text_start', index: 0 },
  { type: 'text_delta', content, index: 0 },
  { type: 'block_stop', index: 0 },
]

test('a turn tells each of its messages, ends once, and nothing that the person wrote is logged', async () => {
  const claude = fakeClaude()
  const { chat, project, telemetry } = enginesAtWork(claude.env)
  const turn = chat({ message: 'uses a tool', openDocPath: '', model: 'claude-sonnet-5' })
  await turn.over()
  expect(turn.events()).toEqual([
    { type: 'local_started', cwd: project },
    expect.objectContaining({ type: 'system_init', model: 'claude-sonnet-5-5', cwd: project }),
    ...writes('It greets you.'),
    {
      type: 'assistant_blocks',
      blocks: [{ type: 'tool_use', tool: 'Bash', input: { command: 'echo hi' }, id: 'toolu_1' }],
    },
    { type: 'tool_results', results: [{ type: 'tool_result', tool_use_id: 'toolu_1', content: 'hi' }] },
    { type: 'text_delta', content: '\n\n', index: 0 },
    ...writes('I ran it.'),
    expect.objectContaining({ type: 'result', result: 'I ran it.', is_error: false }),
    'end',
  ])
  const withDocument = chat({ message: 'my secret plan', openDocPath: `${project}/plan.md` })
  await withDocument.over()
  expect(claude.calls()[1]?.message).toMatch(/<system-reminder>.*plan\.md" open in .*\n\nmy secret plan$/)
  expect(telemetry.map(({ kind, ok, hasOpenDoc }) => [kind, ok ?? hasOpenDoc])).toEqual([
    ['turn_start', false],
    ['turn_end', true],
    ['turn_start', true],
    ['turn_end', true],
  ])
  expect(JSON.stringify(telemetry)).not.toMatch(/secret|plan\.md/)
})

test.each([
  ['a moment without a network', 1, null, null],
  ['a longer one', 4, null, { status: expect.stringContaining('Check your connection') }],
  ['a busy service', 4, 529, null],
])('of %s, a window hears what helps', (_, attempt, error_status, told) => {
  expect(normalizeClaudeEvent({ type: 'system', subtype: 'api_retry', attempt, error_status })).toEqual(told)
})

test.each([
  [
    'loses the network',
    [{ status: expect.stringContaining('Check your') }, { status: '' }, { type: 'result' }],
  ],
  [
    'starts a server',
    [
      { type: 'result' },
      { status: expect.stringContaining('Stop ends it') },
      { status: '' },
      { type: 'result' },
    ],
  ],
])('while Claude %s, a notice tells why the person waits, until it goes on', async (message, heard) => {
  const { chat } = enginesAtWork(fakeClaude().env)
  const turn = chat({ message })
  await turn.over()
  const events = turn.events().filter(event => /"(status|result)":/.test(JSON.stringify(event)))
  expect(events).toMatchObject(heard)
})

test.each([
  ['was it blocked by an api error?', 'end', { ok: true }],
  ['leaves a server running', 'end', { ok: true }],
  ['writes in pieces', 'end', { ok: true }],
  ['fails quietly', 'end', { error: 'API Error: 500 Internal server error', errorClass: 'service' }],
  [
    'is refused',
    { error: 'Claude could not finish. Try again, or pick another model.' },
    { errorDetail: 'API Error: 529 Overloaded', exitCode: 1 },
  ],
  [
    'is signed out',
    { error: expect.stringContaining('run claude auth login, then retry.') },
    { terminal_reason: 'local_claude_not_ready', errorClass: 'auth' },
  ],
  [
    'crashes',
    { error: 'Claude could not finish. Try again, or pick another model.' },
    { errorDetail: expect.stringContaining('TypeError'), exitCode: 1 },
  ],
])('how a turn ends when Claude %s', async (message, close, end) => {
  const { chat } = enginesAtWork(fakeClaude().env)
  const turn = chat({ message })
  await turn.over()
  expect(turn.events().at(-1)).toEqual(close)
  expect(turn.ends()).toEqual([expect.objectContaining(end)])
  if (message === 'writes in pieces') expect(turn.events()[1]).toMatchObject({ result: 'Grüße' })
})

test('a missing program is told as such, and so is a missing folder', async () => {
  const { chat, project } = enginesAtWork({ TARQUEN_CLAUDE_BIN: brokenClaude() })
  const turn = chat({ message: 'hello' })
  await turn.over()
  expect(turn.events()).toEqual([
    expect.objectContaining({ type: 'local_started' }),
    { error: 'Claude could not finish. Install Claude in Settings, Local AI.' },
  ])
  rmSync(project, { recursive: true })
  const misplaced = chat({ message: 'hello' })
  await misplaced.over()
  const error = expect.stringContaining(`the working directory does not exist: ${project}.`)
  expect(misplaced.events()).toEqual([{ error }])
})

test('a stop ends Claude with everything that it has started, also when nothing of it listens', async () => {
  const claude = fakeClaude()
  const { chat, ownership, page } = enginesAtWork(claude.env)
  const turn = chat({ message: 'starts helpers' })
  await turn.heard('system_init')
  await vi.waitFor(() => expect(processesOf(claude.folder)).toHaveLength(3))
  turn.stop('user')
  expect(turn.ends(), 'on record at once').toEqual([
    expect.objectContaining({ aborted: true, abortSource: 'user', errorClass: 'stopped' }),
  ])
  expect(ownership.state(page.id, 't1').active, 'and the chat free again').toBe(false)
  await turn.over()
  expect(turn.events().slice(-2)).toEqual(STOPPED)
  await vi.waitFor(() => expect(processesOf(claude.folder)).toEqual([]))
})

test('a stop that comes before the process leaves it out', async () => {
  const claude = fakeClaude()
  const { chat } = enginesAtWork(claude.env)
  const turn = chat({ message: 'hello' })
  turn.stop('superseded')
  await turn.over()
  expect(turn.events()).toEqual(STOPPED)
  expect(claude.calls()).toEqual([])
})

test('a folder that nobody approved is refused before anything begins', async () => {
  const { chat, telemetry, ownership, page } = enginesAtWork(fakeClaude().env)
  const turn = chat({ message: 'hello', cwd: '/etc' })
  await turn.over()
  expect(turn.events()).toEqual([{ error: 'Working directory is not an approved project folder.' }])
  expect(telemetry).toEqual([])
  expect(ownership.state(page.id, 't1').active).toBe(false)
})

test('messages reach Claude whatever they look like', async () => {
  const claude = fakeClaude()
  const { chat } = enginesAtWork(claude.env)
  const long = `Read this: ${'ä'.repeat(200_000)}`
  for (const message of ['--help me with this', 'a\0b', long]) await chat({ message }).over()
  expect(claude.calls().map(({ message }) => message)).toEqual(['\n--help me with this', 'a\0b', long])
})

test('Claude’s own commands come alone, and what a session has read is not said again', async () => {
  const claude = fakeClaude()
  const server = { name: 'nuvro-browser', command: 'node', args: [], env: [] }
  const browser = { agentBrowserMcpServers: async () => [server] }
  const { chat, project } = enginesAtWork(claude.env, { neighbours: { ...noEngineNeighbours, browser } })
  const resume = '0f8fad5b-d9cb-469f-a165-70867728950e'
  const openDocPath = `${project}/plan.md`
  for (const turn of [
    { message: 'a\n\n---\n\nb' },
    { message: '/greet Ann', openDocPath },
    { message: 'Thanks!', resume },
  ])
    await chat(turn).over()
  expect(claude.calls().map(({ message }) => message)).toEqual([
    expect.stringMatching(/^<system-reminder>\n[^<]*<\/system-reminder>\n\n---\n\na\n\n---\n\nb$/),
    '/greet Ann',
    'Thanks!',
  ])
})

test('a turn that only reads gets no tools, no session and no reminder', async () => {
  const claude = fakeClaude()
  const { chat } = enginesAtWork(claude.env)
  const resume = '0f8fad5b-d9cb-469f-a165-70867728950e'
  await chat({ message: 'look around', readOnly: true, resume }).over()
  expect(claude.calls()[0]?.args).toEqual([
    ...['-p', 'look around', '--output-format', 'stream-json', '--verbose', '--include-partial-messages'],
    ...['--permission-mode', 'plan', '--tools', 'Read,Glob,Grep'],
    ...['--strict-mcp-config', '--mcp-config', '{"mcpServers":{}}'],
    ...['--setting-sources', '', '--disable-slash-commands', '--no-session-persistence'],
  ])
  const elsewhere = chat({ message: 'look around', readOnly: true, cwd: '' })
  await elsewhere.over()
  expect(elsewhere.events()).toEqual([{ error: 'Choose an available project on this Mac.' }])
})

test.each([
  ['for one turn', {}],
  ['for one turn, and older', { FAKE_CLAUDE_OLDER: '1' }],
  ['warm', { TARQUEN_WARM_LOCAL: '1' }],
  ['warm, and older', { TARQUEN_WARM_LOCAL: '1', FAKE_CLAUDE_OLDER: '1' }],
])('a chat whose session Claude has lost goes on in a new one: %s', async (_, env) => {
  const lost = '0f8fad5b-d9cb-469f-a165-70867728950e'
  const { chat } = enginesAtWork({ ...fakeClaude().env, ...env, FAKE_CLAUDE_LOST_SESSION: lost })
  const turn = chat({ message: 'hello', resume: lost })
  await turn.over()
  expect(turn.events().slice(-2)).toMatchObject([{ result: 'You said: hello' }, 'end'])
  expect(JSON.stringify(turn.events())).not.toContain(lost)
  expect(turn.ends()).toEqual([expect.objectContaining({ ok: true })])
})
