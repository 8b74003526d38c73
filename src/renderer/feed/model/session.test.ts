import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Bridge } from '../../../../bridge/page'
import { fakeBridge } from '../../../../test/support/fakeIpc'
import type { FeedIpcResult, FeedSource, FeedStreamEvent } from '../../../types'
import { createFeedClient } from '../client/feedClient'
import { createFeedSession } from './session'

const ok = <Data>(data: Data) => ({ ok: true, data })
const proposal = (id: string) => ({
  id,
  kind: 'proposal',
  title: id,
  needs_decision: true,
  author: { name: 'Ada' },
})
const pageOf = (...ids: string[]) => ok({ cards: ids.map(proposal) })

function sessionOver(
  members: Partial<Record<keyof Bridge, unknown>>,
  source: FeedSource = { kind: 'local', projectPath: '/p' },
) {
  const listeners = new Set<(event: FeedStreamEvent) => void>()
  function subscribe(listener: (event: FeedStreamEvent) => void) {
    listeners.add(listener)
    return () => listeners.delete(listener)
  }
  const bridge = {
    ...fakeBridge().tarquen,
    feedCards: async () => pageOf('a', 'b'),
    onFeedTalkEvent: subscribe,
    onFeedPingEvent: subscribe,
    ...members,
  }
  const client = createFeedClient(source, bridge as Bridge)
  const session = createFeedSession({ client, onOpenLink() {}, onTeamStarted() {} })
  session.live.isMounted = true
  const push = (streamId: string, ...events: { kind: string; [field: string]: unknown }[]) => {
    for (const event of events) for (const listener of listeners) listener({ streamId, ...event })
  }
  return { session, push, listeners }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test.each([
  [{ ok: false, message: 'no' }, 2],
  [{ ok: false, unavailable: true }, 1],
])('a first load that answers %j is made %i times', async (answer, times) => {
  vi.stubGlobal('document', new EventTarget())
  const feedCards = vi.fn(async () => answer)
  const stop = sessionOver({ feedCards }).session.start()
  await vi.advanceTimersByTimeAsync(599)
  expect(feedCards).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(120_000)
  expect(feedCards).toHaveBeenCalledTimes(times)
  stop()
})

test('a local feed that can’t be watched yet is read again only once it can', async () => {
  vi.stubGlobal('document', new EventTarget())
  const feedCards = vi.fn(async () => pageOf('a'))
  const feedWatch = vi.fn().mockResolvedValue(ok({ watching: false }))
  const stop = sessionOver({ feedCards, feedWatch }).session.start()
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  const firstReads = feedCards.mock.calls.length
  expect(firstReads).toBeLessThan(3)
  feedWatch.mockResolvedValue(ok({ watching: true }))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(feedCards.mock.calls.length).toBeGreaterThan(firstReads)
  const [reads, watches] = [feedCards.mock.calls.length, feedWatch.mock.calls.length]
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  expect([feedCards.mock.calls.length, feedWatch.mock.calls.length]).toEqual([reads, watches])
  stop()
})

test.each([
  [{}, 'openTalk', true, false],
  [{ work: true }, 'openTalk', false, true],
  [{ work: true }, 'focusCard', false, true],
] as const)(
  'of a business computer that offers %j, what changes is seen soon after %s',
  async (offers, look, readsAll, readsTalk) => {
    vi.stubGlobal('document', new EventTarget())
    const [feedCards, feedReplies] = [vi.fn(async () => pageOf('a')), vi.fn(async () => ok({ replies: [] }))]
    const members = { feedCards, feedReplies, feedAbilities: async () => ok(offers) }
    const { session } = sessionOver(members, { kind: 'cloud', businessId: 'b' })
    const stop = session.start()
    await vi.advanceTimersByTimeAsync(10_000)
    const firstReads = feedCards.mock.calls.length
    session[look]('a')
    await vi.advanceTimersByTimeAsync(30_000)
    expect(feedCards.mock.calls.length > firstReads).toBe(readsAll)
    expect(feedReplies.mock.calls.length > 0).toBe(readsTalk)
    stop()
  },
)

test('refreshes during a load become one, and a reload wins over the load that it overtook', async () => {
  const pending: ((answer: FeedIpcResult) => void)[] = []
  const { session } = sessionOver({ feedCards: () => new Promise(resolve => pending.push(resolve)) })
  for (const mode of ['initial', 'refresh', 'refresh', 'initial', 'reload'] as const)
    void session.lists.loadFeedList('all', mode)
  pending[1]!(pageOf('new'))
  pending[0]!(pageOf('old'))
  await vi.runAllTimersAsync()
  expect([session.cardOrder(), pending.length]).toEqual([['new'], 3])
})

test('a refresh that had to wait for another load ends only with its own cards', async () => {
  const feedCards = vi.fn().mockResolvedValueOnce(pageOf('a')).mockResolvedValue(pageOf('a', 'b'))
  const { session } = sessionOver({ feedCards })
  void session.lists.loadFeedList('all', 'initial')
  const shown = session.lists.refresh().then(session.cardOrder)
  await vi.runAllTimersAsync()
  expect(await shown).toEqual(['a', 'b'])
})

test('a decision that fails is taken back, told, and tried again with the same key', async () => {
  const feedDecide = vi.fn().mockRejectedValueOnce(new Error()).mockResolvedValue(ok({}))
  const { session } = sessionOver({ feedDecide })
  await session.reload()
  await Promise.all([session.decisions.decide('a', 'approve'), session.decisions.decide('a', 'dismiss')])
  expect(session.cards.getState()).toMatchObject({
    marks: {},
    errors: { a: 'Your decision was not saved. That did not work. Try again.' },
  })
  expect(session.view.getState().status).toMatch(/^Your decision was not saved/)
  await session.decisions.decide('a', 'approve')
  expect(feedDecide.mock.calls).toEqual([feedDecide.mock.calls[0], feedDecide.mock.calls[0]])
  await vi.runAllTimersAsync()
  expect(session.cardOrder()).toEqual(['b'])
})

test('words that were not saved can be sent again, and those that were stay saved when the answer breaks', async () => {
  const message = { id: 'm1', from: { type: 'user' }, text: 'Why?' }
  const script = [
    [{ kind: 'error' }],
    [{ kind: 'saved', message }, { kind: 'chunk', text: 'Be' }, { kind: 'error' }],
  ]
  const keys: unknown[] = []
  const { session, push, listeners } = sessionOver({
    async feedTalkStream({ streamId, key }: FeedStreamEvent) {
      keys.push(key)
      push('another', { kind: 'done' })
      push(streamId, ...script.shift()!)
      return ok({ streaming: true })
    },
  })
  await session.reload()
  const card = session.cards.getState().byId.a!
  const talk = () => session.talks.state.getState().a!
  await session.talks.send(card, { text: 'Why?' })
  expect(talk().unsaved).toMatchObject([{ state: 'failed' }])
  await session.talks.retry(card, talk().unsaved[0]!.key)
  expect(talk()).toMatchObject({
    unsaved: [],
    messages: [message],
    live: { state: 'refused', text: 'The answer stopped.' },
  })
  // By its key, a business knows a message that has arrived already.
  expect(keys).toEqual([expect.any(String), keys[0]])
  expect(listeners.size).toBe(0)
})

test('a round that runs already can be waited for, and stopped', async () => {
  const feedPingCancel = vi.fn(async () => ok({ cancelled: true }))
  const { session, listeners } = sessionOver({
    feedPingStream: async () => ok({ streaming: true, inFlight: true }),
    feedPingCancel,
  })
  session.live.isMounted = true
  await session.rounds.ping('more')
  expect(session.rounds.state.getState().place).toBe('end')
  session.rounds.stop()
  await vi.runAllTimersAsync()
  expect(session.rounds.state.getState().place).toBeNull()
  expect(feedPingCancel).toHaveBeenCalledWith(expect.objectContaining({ stop: true }))
  expect(listeners.size).toBe(0)
})

test('a tool that can’t say more tells why', async () => {
  const { session, listeners } = sessionOver({
    feedPingStream: async () => ({ ok: false, unavailable: true }),
    feedPing: async () => ok({ pinged: 0, reason: 'Saving battery.' }),
  })
  await session.rounds.ping('more')
  expect([session.rounds.state.getState(), listeners.size]).toMatchObject([
    { place: null, rest: 'Paused to save battery' },
    0,
  ])
})
