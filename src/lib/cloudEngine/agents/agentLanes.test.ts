import { expect, test } from 'vitest'
import { cut, events, type Reply, refuse, silence } from '../../../../test/fakes/backend/answers'
import { cloudEngineAtWork } from '../../../../test/support/cloudEngineAtWork'

const QUICK = 'POST /api/agent/agent-1/quick-chat'
const FOLLOW = 'GET /api/business/acme/chat/stream'
const business = { businessId: 'acme', workspaceId: 'main', message: 'hello', conversationId: 't1' }
const text = { type: 'text_delta', content: 'So', index: 0 }
const frames =
  (written: string): Reply =>
  response =>
    response.end(written)

test.each<[string, string, Reply, unknown[]]>([
  [
    'a receipt alone',
    QUICK,
    events({ type: 'receipt', receipt: { final: 'Done.' } }),
    [{ type: 'receipt' }, { type: 'text_reset' }, { result: 'Done.', is_error: false }, 'end'],
  ],
  ['nothing', QUICK, events(), [{ type: 'text_reset' }, { is_error: true }, 'end']],
  ['a refusal', QUICK, refuse(500, 'Down'), [{ error: 'HTTP 500: {"detail":"Down"}' }]],
  ['a cut', QUICK, cut(text), [text, { error: expect.stringContaining('response aborted') }]],
  [
    'lines of one frame, the end mark and half a frame',
    FOLLOW,
    frames('data: a\ndata: b\n\ndata: [DONE]\n\ndata: half'),
    [{ chunk: 'a\nb' }, 'end'],
  ],
  [
    'an error frame',
    FOLLOW,
    frames('data: {"type":"error","error":"No"}\n\ndata: late\n\n'),
    [{ error: 'No' }],
  ],
])('what the window hears of %s', async (_, route, answer, heard) => {
  const { backend, chat } = await cloudEngineAtWork()
  backend.next(route, answer)
  const turn = route === QUICK ? chat({ message: 'hello' }, 'startChat') : chat(business, 'startBusinessChat')
  await turn.over()
  expect(turn.events()).toMatchObject(heard)
  expect(turn.ends()).toHaveLength(1)
})

test.each([
  ['startChat', QUICK],
  ['startBusinessChat', FOLLOW],
] as const)('%s: a stop is told as a stop, before the request and within the stream', async (name, route) => {
  const { backend, chat, requests, requestsTo } = await cloudEngineAtWork()
  const early = chat(business, name)
  early.stop('user')
  await early.over()
  expect(requestsTo('chat')).toEqual([])

  backend.next(route, silence(text))
  const late = chat(business, name)
  await late.heard('text_delta')
  late.stop('user')
  await late.over()
  for (const turn of [early, late])
    expect(turn.events().slice(-2)).toMatchObject([{ result: '[stopped by user]' }, 'end'])
  expect(requests.abortedRequests.size).toBe(0)
})

test.each([
  ['startChat', { agentId: '..' }, 'Invalid Nuvro agent id.'],
  ['startChat', { agentId: 'a/b' }, 'Invalid Nuvro agent id.'],
  ['startChat', { backendUrl: 'http://127.0.0.1:9' }, 'Backend override is not allowed.'],
  ['startBusinessChat', { businessId: '..' }, 'Cloud workspace is missing its business binding.'],
  ['startBusinessChat', { workspaceId: '' }, 'Cloud workspace is missing its computer workspace binding.'],
] as const)('%s refuses %o before any request', async (name, start, error) => {
  const { backend, chat } = await cloudEngineAtWork()
  const turn = chat({ ...business, ...start }, name)
  await turn.over()
  expect(turn.events()).toEqual([{ error: expect.stringContaining(error) }])
  expect(backend.requests).toEqual([])
})

test('a business with its own Claude sign-in is sent no model', async () => {
  const { chat, requestsTo } = await cloudEngineAtWork()
  for (const businessId of ['own-claude', 'acme'])
    await chat({ ...business, businessId }, 'startBusinessChat').over()
  const common = { message: 'hello', workspace_id: 'main', session_id: 't1', max_turns: 25 }
  expect(requestsTo('/chat').map(({ body }) => body)).toEqual([
    { ...common, worker: 'claude' },
    { ...common, worker: 'openai', model: 'gpt-6-astra' },
  ])
})

test('a backend that is not there is told in plain words', async () => {
  const { backend, chat } = await cloudEngineAtWork()
  await backend.close()
  const turn = chat(business, 'startBusinessChat')
  await turn.over()
  expect(turn.events()).toMatchObject([
    { error: 'Could not reach Nuvro. Check your connection and try again.' },
  ])
})
