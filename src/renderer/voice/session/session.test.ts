import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as z from 'zod/mini'
import { buildLiveSessionBody, buildRealtimeSessionBody, buildVoiceSessionConfig } from './config'
import type { VoiceEvent } from './events'
import { RealtimeVoiceSession, type VoiceSessionOptions } from './session'
import { defineVoiceTool } from './tools'
import type { Connection } from './transport'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
const wait = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

function sessionAtWork(more: Partial<VoiceSessionOptions> = {}) {
  const execute = vi.fn(async ({ bed }: { bed: string }) => `watered ${bed}`)
  const tool = defineVoiceTool({
    name: 'water',
    description: '',
    parameters: z.object({ bed: z.string() }),
    execute,
  })
  const transport = {
    connect: vi.fn(async (_: Connection) => {}),
    disconnect: vi.fn(),
    updateSession: vi.fn(),
    startCapture: vi.fn(),
    stopCapture: vi.fn(),
    sendFunctionResult: vi.fn(),
    requestResponse: vi.fn(),
    sendClientEvent: vi.fn(),
  }
  const options = {
    auth: { createVoiceSession: vi.fn() },
    model: 'gpt-realtime' as const,
    tools: [tool],
    transportFactory: () => ({ ...transport }),
    ...more,
    onEvent: vi.fn(),
    onError: vi.fn(),
  }
  async function tell(...events: VoiceEvent[]) {
    for (const event of events) transport.connect.mock.lastCall![0].onServerEvent(event)
    await wait()
  }
  return { session: new RealtimeVoiceSession(options), options, transport, execute, tell }
}

const call = (id: string, name = 'water', args = '{"bed":"south"}') => ({
  type: 'function_call',
  call_id: id,
  name,
  arguments: args,
})
const response = (id: string, ...output: object[]) => [
  { type: 'response.created', response: { id } },
  ...output.map(item => ({ type: 'response.output_item.done', response_id: id, item })),
  { type: 'response.done', response: { id, output } },
]

test('each call is answered once, whatever is wrong with it, and one follow-up is asked', async () => {
  const { session, transport, tell } = sessionAtWork({ postToolResponse: true })
  await session.connect()
  await tell(...response('r1', call('a'), call('b', 'dig'), call('c', 'water', '{"bed":1}')))
  expect(transport.sendFunctionResult.mock.calls).toMatchObject([
    ['a', 'watered south'],
    ['b', { ok: false, error: 'No tool registered for dig.' }],
    ['c', { ok: false }],
  ])
  expect(session.getSnapshot().toolCalls.map(({ status }) => status)).toEqual(['success', 'skipped', 'error'])
  await tell(...response('r2', call('d')))
  expect(transport.requestResponse).toHaveBeenCalledOnce()
  expect(session.getSnapshot().activity).toBe('listening')

  // A result that comes while the model speaks waits for its turn.
  await tell({ type: 'response.created' })
  session.tellTaskResult('water', 'Done.')
  expect(transport.requestResponse).toHaveBeenCalledOnce()
  await tell({ type: 'response.done' })
  expect(transport.requestResponse).toHaveBeenCalledTimes(2)
})

test('what a call led to is told after the words that came while it ran', async () => {
  const { session, transport, execute, tell } = sessionAtWork({ postToolResponse: true })
  execute.mockImplementation(() => new Promise(resolve => setTimeout(resolve, 100, 'slow')))
  await session.connect()
  await tell(...response('r1', call('a')))
  const [begun, ...rest] = response('r2', call('b'))
  await tell(begun!)
  await wait(100)
  expect(transport.sendFunctionResult).toHaveBeenCalledOnce()
  expect(transport.requestResponse).not.toHaveBeenCalled()
  await tell(...rest)
  await wait(100)
  expect(transport.requestResponse).toHaveBeenCalledOnce()
})

test('a live response completes once, and a failed one ends the conversation', async () => {
  const { session, options, tell } = sessionAtWork({ model: 'gpt-live-1' })
  const wrapped = (type: string, id?: string) => ({
    type: 'response.event',
    event: { type, response: { id } },
  })
  await session.connect()
  await tell(
    wrapped('response.created', 'r'),
    wrapped('response.completed'),
    wrapped('response.completed', 'r'),
  )
  expect(options.onEvent.mock.calls.filter(([{ type }]) => type === 'voice.no_action')).toHaveLength(1)
  await tell(wrapped('response.incomplete'))
  expect(session.getSnapshot()).toMatchObject({ connected: false, activity: 'error' })
  expect(options.onError).toHaveBeenCalledWith({ message: expect.stringContaining('could not finish') })
})

test('another voice reconnects, and of the earlier connection only its end is heard', async () => {
  const { session, options, transport, execute, tell } = sessionAtWork()
  execute.mockImplementation(() => new Promise(resolve => setTimeout(resolve, 100, 'late')))
  await session.connect()
  await tell(...response('r', call('a'), call('b')))
  session.configure({ ...options, audio: { output: { voice: 'cedar' } } })
  await wait(500)
  options.onEvent.mockClear()
  for (const type of ['error', 'session.closed']) transport.connect.mock.calls[0]![0].onServerEvent({ type })
  expect(options.onEvent.mock.calls).toEqual([[{ type: 'session.closed' }]])
  expect(execute).toHaveBeenCalledOnce()
  expect(transport.sendFunctionResult).not.toHaveBeenCalled()
  expect(session.getSnapshot()).toMatchObject({ connected: true, toolCalls: [] })
})

const unreachable = () => Promise.reject(new TypeError('Failed to fetch'))
test.each([
  ['no network', unreachable, false, 2, ['network_error']],
  ['no network, and the person gives up', unreachable, true, 1, []],
  [
    'no microphone',
    () => Promise.reject(new DOMException('No', 'NotAllowedError')),
    false,
    1,
    ['permission_denied'],
  ],
  ['no answer', () => new Promise<void>(() => {}), false, 1, ['media_timeout']],
])('connecting with %s', async (_, connect, givesUp, tries, codes) => {
  const { session, options, transport } = sessionAtWork()
  transport.connect.mockImplementation(connect)
  void session.connect()
  await wait(1000)
  if (givesUp) session.disconnect()
  await wait(70_000)
  expect([transport.connect, transport.disconnect].map(({ mock }) => mock.calls.length)).toEqual([
    tries,
    tries,
  ])
  expect(options.onError.mock.calls.map(([{ code }]) => code)).toEqual(codes)
})

test('each dialect gets its own body', () => {
  const raw = { instructions: 'Raw', liveInstructions: 'Aloud' }
  const config = buildVoiceSessionConfig({ ...sessionAtWork().options, session: { raw } })
  const realtime = buildRealtimeSessionBody(config)
  expect(realtime).toMatchObject({
    instructions: 'Raw',
    tool_choice: 'required',
    audio: { input: { turn_detection: null } },
  })
  expect(realtime).not.toHaveProperty('liveInstructions')
  expect(buildLiveSessionBody(config)).toMatchObject({
    instructions: 'Aloud',
    audio: { output: { voice: 'marin' } },
    delegation: {
      responses: { tools: [{ name: 'water', strict: false, parameters: { required: ['bed'] } }] },
    },
  })
})
