import { expect, test } from 'vitest'
import { cut, events, failures, type Reply, refuse, silence } from '../../../test/fakes/backend/answers'
import { connectedClient } from '../../../test/fakes/backend/connectedClient'
import type { StreamEvent } from './sseFrames'
import type { StreamRetryOptions } from './streamSsePost'

const route = '/api/nuvro2/turn'

async function stream(answers: Reply[], options: StreamRetryOptions = {}) {
  const { backend, streamSsePostWithRetry, url, token } = await connectedClient()
  backend.next(`POST ${route}`, ...answers)
  const seen: StreamEvent[] = []
  const onEvent = (event: StreamEvent) => {
    seen.push(event)
    return options.onEvent?.(event)
  }
  const outcome = await streamSsePostWithRetry(url, route, { token, ...options, onEvent }).catch(
    error => error,
  )
  return { outcome, seen, requests: backend.requests }
}

const written =
  (...chunks: (string | Buffer)[]): Reply =>
  async response => {
    for (const chunk of chunks) {
      response.write(chunk)
      await new Promise(resolve => setTimeout(resolve, 10))
    }
    response.end()
  }

test('a turn arrives event by event and ends with its receipt', async () => {
  const { outcome, seen, requests } = await stream([], { body: { message: 'hello' } })
  expect(outcome).toMatchObject({ receipt: { success: true, final: 'You said: hello' } })
  expect(seen.map(event => event.type ?? event.status)).toEqual([
    'text_start',
    'text_delta',
    'text_delta',
    'receipt',
    'complete',
  ])
  expect(requests).toMatchObject([{ body: { message: 'hello' }, headers: { accept: 'text/event-stream' } }])
})

const euro = Buffer.from('data: "€"\n\n')

test.each<[string, (string | Buffer)[], unknown[]]>([
  ['a name, an id and two data lines', ['event: x\nid: 1\ndata: {"a":1}\ndata: {"b":2}\n\n'], [{ a: 1 }]],
  [
    'a keep-alive, an empty line of data and null',
    [': ping\n\ndata:\n\ndata: null\n\ndata: {"a":1}\n\n'],
    [{ a: 1 }],
  ],
  ['text that is no JSON', ['data:  hello  \n\n'], [{ chunk: 'hello' }]],
  ['two frames in one chunk, one in three', ['data: 1\n\ndata: 2\n\nda', 'ta: 3\n', '\n'], [1, 2, 3]],
  ['a character in two halves', [euro.subarray(0, 8), euro.subarray(8)], ['€']],
  ['carriage returns', ['data: 1\r\n\r\ndata: 2\r\n\r\n'], []],
  ['an unfinished frame', ['data: 1\n\ndata: 2\n'], [1]],
])('what a stream says: %s', async (_, chunks, expected) => {
  const { outcome, seen } = await stream([written(...chunks)])
  expect(seen).toEqual(expected)
  expect(outcome).toEqual({ receipt: null })
})

test('a finished stream ends at once, though the server keeps the connection open', async () => {
  const { outcome } = await stream([silence({ type: 'receipt', receipt: 7 }, { status: 'complete' })])
  expect(outcome).toEqual({ receipt: 7 })
})

const error = { message: 'The computer sleeps.' }

test.each<[string, Reply, object, object]>([
  ['a refusal', refuse(402, { message: 'No credits' }), {}, { message: 'No credits', statusCode: 402 }],
  [
    'a refusal in the stream',
    events({ type: 'error', error, api_error_status: 503 }),
    {},
    { ...error, statusCode: 503 },
  ],
  [
    'the same as text',
    events({ type: 'error', error: '{"user_message":"Wait."}' }),
    {},
    { message: 'Wait.' },
  ],
  ['a refusal without words', events({ type: 'error' }), {}, { message: 'Nuvro 2 backend stream error' }],
  ['silence', silence(1), { timeoutMs: 100 }, { message: `${route} timed out after 100ms` }],
  ['a lost connection', cut(1), {}, { message: `${route} response aborted`, code: 'ECONNABORTED' }],
  ['a consumer that has enough', events(1), { onEvent: () => false }, { code: 'SSE_CONSUMER_CLOSED' }],
])('what ends a stream, and is not tried again: %s', async (_, reply, options, failure) => {
  const { outcome, requests } = await stream([reply], { retries: 1, ...options })
  expect(outcome).toMatchObject(failure)
  expect(requests).toHaveLength(1)
})

test('a connection lost before anything was shown is tried again, as often as the caller wants', async () => {
  const retried: unknown[] = []
  const onRetry: StreamRetryOptions['onRetry'] = ({ attempt, retries, pathname }) =>
    retried.push([attempt, retries, pathname])
  const again = await stream([failures.cut], { retries: 1, onRetry })
  expect(again.outcome).toMatchObject({ receipt: { success: true } })
  expect(retried).toEqual([[1, 1, route]])
  const lost = await stream([failures.cut, failures.cut], { retries: 1 })
  expect(lost.outcome).toMatchObject({ code: 'ECONNRESET' })
  expect(lost.requests).toHaveLength(2)
})

test('a stream that its caller stops stays stopped', async () => {
  const early = await stream([], { retries: 1, onRequest: request => request.destroy() })
  expect(early.outcome).toMatchObject({ code: 'SSE_CONSUMER_CLOSED' })
  const late = await stream([failures.silent], {
    retries: 1,
    onRequest: request => setTimeout(() => request.destroy(new Error('stopped')), 50),
  })
  expect(late.outcome).toMatchObject({ message: 'stopped' })
  expect(early.requests.length + late.requests.length).toBe(1)
})
