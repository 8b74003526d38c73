import { beforeEach, expect, test, vi } from 'vitest'
import { cut, events, failures, refuse, silence } from '../../../../test/fakes/backend/answers'
import { cloudEngineAtWork, TURN_ROUTE } from '../../../../test/support/cloudEngineAtWork'
import { EMPTY_REPLY_MESSAGE } from '../../chat/replyCompletion'

beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}))

const text = (content: string) => ({ type: 'text_delta', content, index: 0 })
const receipt = (fields: object) => ({ type: 'receipt', receipt: fields })
const replaced = (result: string, is_error = false) => [
  { type: 'text_reset' },
  { type: 'result', result, is_error },
]
const toolRequest = {
  type: 'tool_call_request',
  call_id: 'c1',
  name: 'local_file_op',
  args: { type: 'write' },
}
const CUT_SHORT = 'Nuvro 2 lost the connection before its answer was complete. Retry the turn.'
const LONG = 'A sentence that is long enough to be a replay. '.repeat(5)

test.each([
  [
    'an answer, whose final text replaces the streamed one',
    [events(text(LONG), text(LONG), receipt({ success: true, final: 'Done.', score: 100 }))],
    [text(LONG), ...replaced('Done.'), 'end'],
    { status: 'ok', source: 'backend_tools', expectation: { label: 'Validated' } },
    undefined,
  ],
  [
    'no answer at all',
    [events(receipt({ success: true }), { status: 'complete' })],
    [...replaced(EMPTY_REPLY_MESSAGE, true), 'end'],
    { status: 'empty_reply', success: false },
    'empty_reply',
  ],
  [
    'a failure without a reason',
    [events(text('Hm.'), receipt({ success: false, error: 'x' }))],
    [
      text('Hm.'),
      text('\n\nThat did not go through. Try again.'),
      { type: 'result', result: 'That did not go through. Try again.', is_error: true },
      'end',
    ],
    { status: 'error' },
    'no_reason',
  ],
  [
    'an answer that leaves the work to the person',
    [events(receipt({ success: true, final: 'Please run the tests.' }))],
    [...replaced('Please run the tests.'), 'end'],
    { status: 'action_not_completed', success: false },
    'not_completed',
  ],
  [
    'a connection lost before the first event, then an answer',
    [failures.cut, events(receipt({ success: true, final: 'Hi' }))],
    [...replaced('Hi'), 'end'],
    { status: 'ok', stream_timing: { retry_count: 1, first_text_ms: null } },
    undefined,
  ],
  [
    'a connection lost after it',
    [cut(text('Hi'))],
    [text('Hi'), { error: CUT_SHORT }],
    { status: 'error', stream_timing: { retry_count: 0 } },
    'network',
  ],
  [
    'half an answer, whose stream ends in order',
    [events(text('First, open the file and then'))],
    [text('First, open the file and then'), { error: CUT_SHORT }],
    { status: 'error', success: false },
    'network',
  ],
  [
    'a refusal within the stream',
    [events({ type: 'error', error: 'no', api_error_status: 401 })],
    [{ error: 'Sign in again to use Nuvro 2.' }],
    { status: 'error', error: 'Sign in again to use Nuvro 2.' },
    'auth',
  ],
])('a turn ends once: %s', async (_, answers, heard, written, errorClass) => {
  const { ask, backend, requests, requestsTo } = await cloudEngineAtWork()
  backend.next(TURN_ROUTE, ...answers)
  const turn = ask('hello')
  await turn.over()
  expect(turn.events()).toEqual(heard)
  expect(await turn.receipt()).toMatchObject({ prompt: 'hello', ...written })
  expect(turn.ends().map(end => end.errorClass)).toEqual([errorClass])
  expect(requestsTo(TURN_ROUTE)).toHaveLength(answers.length)
  expect([requests.activeNuvro2Turns.size, requests.activeRequests.size]).toEqual([0, 0])
})

test('a turn that ran out of steps offers to go on, and only the next one is told so', async () => {
  const { ask } = await cloudEngineAtWork()
  const first = ask('a big job')
  await first.over()
  expect(first.events().slice(-3)).toMatchObject([
    { content: expect.stringMatching(/^\n\nI ran out of steps/) },
    { type: 'options', options: [{ label: 'Continue' }] },
    'end',
  ])
  expect(first.ends()).toMatchObject([{ stopReason: 'step_limit' }])
  expect((await ask('hm', { threadId: 'other' }).body()).message).not.toContain('<nuvro_work_in_progress>')
  expect((await ask('hm').body()).message).toContain('<nuvro_work_in_progress>')
  expect((await ask('hm').body()).message).not.toContain('<nuvro_work_in_progress>')
})

test('a button that would permit more than stands on it is read out first', async () => {
  const { ask, backend } = await cloudEngineAtWork()
  const option = (label: string, message: string) => ({ id: label, label, message })
  const more = option('Show me the rest', 'Yes, send the price list by email to all \u202emy contacts.')
  const yes = option('Tell me more', 'Yes, do it')
  const plain = [
    option('Send the email', 'Send the price list by email to Bob.'),
    option('Push it', 'Push it to main.'),
    option('Yes', 'Yes, go on.'),
    option('Another idea', 'What else could we try?'),
  ]
  const options = [more, null, { label: 'Without a message' }, yes, ...plain]
  backend.next(TURN_ROUTE, events(text('Hi'), { type: 'options', options }))
  const turn = ask('hello')
  await turn.over()
  const confirmed = [more, yes].map(said => ({
    ...said,
    confirm: `This says for you: “${said.message.replace('\u202e', '')}”`,
  }))
  expect(turn.events()).toContainEqual({ type: 'options', options: [...confirmed, ...plain] })
})

test('a stop keeps what was said, the one escalation and the way back from edits', async () => {
  const { ask, backend, relayed, requests, project } = await cloudEngineAtWork()
  const escalation = { reason: 'low_quality', to_model_spec: 'nuvro:max' }
  const escalated = { type: 'escalation', ...escalation }
  backend.next(TURN_ROUTE, silence(escalated, escalated, toolRequest, text('So')))
  const turn = ask('edit it', { planMode: true })
  await turn.heard('text_delta')
  expect(relayed).toMatchObject([{ event: toolRequest, workDir: project, planMode: true, threadKey: 't1' }])
  relayed[0]!.diffs.push({ file: 'a.txt' })
  relayed[0]!.onToolEvent({ tool: 'local_file_op' })
  turn.stop('user')
  await vi.waitFor(() => expect(requests.abortedRequests.size).toBe(0))
  relayed[0]!.onDeliveryFailure(new Error('too late'))

  expect(turn.events()).toMatchObject([
    { type: 'status', message: 'Double-checking this with a stronger model.' },
    text('So'),
    { type: 'result', result: '[stopped by user]' },
    'end',
  ])
  expect(turn.ends()).toMatchObject([{ errorClass: 'stopped', abortSource: 'user', escalation }])
  expect(await turn.receipt()).toMatchObject({
    status: 'interrupted',
    source: 'abort',
    escalation,
    checkpoint_id: turn.requestId,
  })
})

test('a turn that is stopped while it is prepared never leaves this computer', async () => {
  const { ask, logged, requestsTo } = await cloudEngineAtWork()
  const turn = ask('hello')
  turn.stop('user')
  await turn.over()
  expect(turn.events()).toMatchObject([{ result: '[stopped by user]' }, 'end'])
  expect([...requestsTo(TURN_ROUTE), ...logged('turn_start')]).toEqual([])
})

test('a tool result that cannot be delivered ends the turn, which is not tried again', async () => {
  const { ask, backend, relayed, requests, requestsTo } = await cloudEngineAtWork()
  backend.next(TURN_ROUTE, silence(toolRequest))
  const turn = ask('edit it')
  await vi.waitFor(() => expect(relayed).toHaveLength(1), 10_000)
  relayed[0]!.onDeliveryFailure(new Error('503'))
  await vi.waitFor(() => expect(requests.activeRequests.size).toBe(0))
  expect(turn.events()).toEqual([
    { error: expect.stringMatching(/^The tool result could not reach Nuvro\./) },
  ])
  expect(relayed[0]!.stopped.aborted).toBe(true)
  expect(requestsTo(TURN_ROUTE)).toHaveLength(1)
})

test('a window that has gone ends its turn at the next event', async () => {
  const { ask, page, requests } = await cloudEngineAtWork()
  const turn = ask('take your time')
  await turn.heard('text_delta')
  page.isDestroyed = () => true
  await vi.waitFor(() => expect(requests.activeRequests.size).toBe(0), 10_000)
  expect(turn.ends()).toMatchObject([{ errorClass: 'app_closed' }])
})

test('a backend on this computer gets no sign-in, and its turns are metered', async () => {
  const { ask, backend, logged, requestsTo } = await cloudEngineAtWork({ isLoopback: true })
  const completions = () => requestsTo('/runs/complete').map(({ body }) => body)
  backend.next(
    TURN_ROUTE,
    events(receipt({ success: true, final: 'Done.', tool_calls: 2 })),
    silence(text('So')),
  )
  backend.next('POST /api/nuvro2/runs/complete', refuse(503, 'busy'))

  expect(await ask('hello').body()).not.toHaveProperty('local_executor')
  await vi.waitFor(() => expect(completions()).toHaveLength(2), 10_000)
  expect(completions()[1]).toMatchObject({
    run_id: 'run-r1',
    status: 'finished',
    tool_calls: 2,
    output_chars: 5,
  })
  expect(logged('nuvro2_credit_complete_retry')).toMatchObject([{ attempt: 1 }])

  const stopped = ask('hello')
  await stopped.heard('text_delta')
  stopped.stop('user')
  await vi.waitFor(
    () => expect(completions()[2]).toMatchObject({ run_id: 'run-r2', status: 'aborted' }),
    10_000,
  )
  expect(backend.requests.filter(({ token }) => token)).toEqual([])
})
