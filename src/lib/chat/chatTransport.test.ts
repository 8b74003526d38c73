import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeWindow } from '../../../test/support/fakeWindow'
import type { ChatEventEnvelope, ResultEvent } from '../../types'
import { createChat } from './chat'
import { createWindowChatOwnership } from './ownership/windowChatOwnership'
import type { TurnEnd } from './turnOutcome'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function setUp() {
  const ownership = createWindowChatOwnership()
  const logTelemetry = vi.fn()
  const chat = createChat({
    push: (page, event) => page.send('chat', event),
    ownership,
    logTelemetry,
    pruneActiveTracking: () => {},
  })
  const openWindow = () => {
    const { webContents: page, sent } = fakeWindow()
    return {
      page,
      /** The events that have reached the page, text as it is. */
      heard: () =>
        sent.map(([, event]) => textOf(event as ChatEventEnvelope) ?? (event as { type: string }).type),
      say: (content: string, index = 0, more = {}) =>
        chat.sendChatEvent(page, {
          requestId: 'r1',
          threadId: 't1',
          type: 'data',
          data: { type: 'text_delta', content, index, ...more },
        }),
    }
  }
  return { ...chat, ownership, logTelemetry, openWindow }
}

const textOf = (event: ChatEventEnvelope) =>
  event.type === 'data' && event.data.type === 'text_delta' ? event.data.content : undefined

test('streamed words go out at once, then together every 16 ms, and always before what follows them', () => {
  const { openWindow, sendChatEvent } = setUp()
  const [one, two] = [openWindow(), openWindow()]
  for (const word of ['The ', 'quick ', 'brown ', 'fox']) one.say(word)
  two.say('Elsewhere')
  expect([one.heard(), two.heard()]).toEqual([['The '], ['Elsewhere']])
  vi.advanceTimersByTime(16)
  expect(one.heard()).toEqual(['The ', 'quick brown fox'])

  one.say(' jumps')
  sendChatEvent(one.page, { requestId: 'r1', type: 'end' })
  expect(one.heard().slice(2)).toEqual([' jumps', 'end'])
})

test('only plain text of one block is merged, and never two bare words', () => {
  const { openWindow } = setUp()
  const { say, heard } = openWindow()
  say('first ')
  say('over')
  say('come')
  say('a new', 1)
  say(' block', 1)
  say(' with more to say', 1, { note: 'kept' })
  expect(heard()).toEqual(['first ', 'over', 'come', 'a new block', ' with more to say'])
})

test('a window that has closed hears nothing more and costs one line in the log', () => {
  const { openWindow, logTelemetry } = setUp()
  const { page, say, heard } = openWindow()
  say('first ')
  say('second')
  page.isDestroyed = () => true
  expect([say('third'), say('fourth')]).toEqual([false, false])
  vi.runAllTimers()
  expect(heard()).toEqual(['first '])
  expect(logTelemetry.mock.calls).toEqual([
    ['renderer_send_failed', { requestId: 'r1', backend: null, reason: 'sender_destroyed' }],
  ])
})

test('a chat is free again before its window hears that the turn has ended', () => {
  const { openWindow, ownership, sendChatEvent } = setUp()
  const { page } = openWindow()
  ownership.claim(page.id, 'r1', 't1')
  const busy: boolean[] = []
  page.send = () => void busy.push(ownership.state(page.id, 't1').active)
  sendChatEvent(page, { requestId: 'r1', type: 'end' })
  expect(busy).toEqual([false])
})

test.each<[string, TurnEnd, ResultEvent[], number]>([
  ['a good end', { ok: true }, [], 0],
  ['a stop', { ok: false, aborted: true }, [], 0],
  ['a failure of which nobody has said a word', { ok: false }, [], 1],
  [
    'one that the engine has told itself',
    { error: 'x' },
    [{ type: 'result', result: 'x', is_error: true }],
    1,
  ],
  ['one that the engine has told without a word', { ok: false }, [{ type: 'result', is_error: true }], 1],
  ['one whose end says why', { ok: false, stopReason: 'step_limit' }, [], 0],
])('a window hears once that a turn has failed: %s', (_, end, said, failures) => {
  const { openWindow, replyTo } = setUp()
  const { page } = openWindow()
  const heard: (ResultEvent | undefined)[] = []
  page.send = (_, event) => void heard.push((event as { data?: ResultEvent }).data)
  const reply = replyTo({ page, requestId: 'r1', threadId: 't1' }, 'cursor')
  said.forEach(reply.tell)
  reply.end(end)
  expect(heard.filter(event => event?.is_error && event.result)).toHaveLength(failures)
})

test('the first end of a turn is the one that counts', () => {
  const { openWindow, markTurnStart, replyTo, endAll, logTelemetry } = setUp()
  const { page, heard } = openWindow()
  markTurnStart('r1', { backend: 'claude', messageLen: 5 })
  markTurnStart('r2', { backend: 'codex' })
  vi.advanceTimersByTime(250)
  const reply = replyTo({ page, requestId: 'r1', threadId: 't1' }, 'claude')
  reply.fail('Claude took too long to answer.', { errorClass: 'made up', exitCode: 1 })
  reply.end({ ok: true })
  reply.tell({ type: 'text_delta', content: 'late', index: 0 })
  reply.stopped()
  expect(heard()).toEqual(['error'])
  endAll({ ok: false, aborted: true, status: 'app_quit', abortSource: 'app_quit' })
  expect(logTelemetry.mock.calls.filter(([kind]) => kind === 'turn_end')).toEqual([
    [
      'turn_end',
      {
        requestId: 'r1',
        durationMs: 250,
        backend: 'claude',
        error: 'Claude took too long to answer.',
        exitCode: 1,
        errorClass: 'timeout',
      },
    ],
    ['turn_end', expect.objectContaining({ requestId: 'r2', status: 'app_quit' })],
  ])
})
