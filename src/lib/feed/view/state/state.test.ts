import { expect, test } from 'vitest'
import { normalizeFeedCard } from '../read/card'
import type { FeedCard } from '../records'
import { emptyFeedState, type FeedViewState, shownIds } from './cardState'
import { feedReducer } from './reducer'
import { shelfRows, withFinishedPage, workingShelfCards } from './shelf'

const card = (id: string, fields = {}) => normalizeFeedCard({ id, title: id, ...fields })!
const cards = (ids: string) => [...ids].map(id => card(id))
const idsOf = (some: FeedCard[]) => some.map(({ id }) => id).join('')
const shown = (state: FeedViewState) => shownIds(state, 'all', new Set()).join('')
const page = { filter: 'all', nextCursor: null, now: 1 } as const
const loaded = (all: FeedCard[]) =>
  feedReducer(emptyFeedState, { ...page, type: 'loaded', cards: all, nextCursor: 'old' })

test.each([
  ['a new card on top; the older pages stay', 'nab', 'fresh', [], 'nabcde', 'old'],
  ['the source has reordered them', 'cab', 'fresh', [], 'abcde', 'old'],
  ['one has gone', 'ac', 'fresh', [], 'acde', 'old'],
  ['the one that is being read has gone', 'ac', null, ['b'], 'abc', null],
  ['more is new than a page holds', 'xy', 'fresh', ['c'], 'xyc', 'fresh'],
])('a refresh: %s', (_, fetched, nextCursor, keep, expected, cursor) => {
  const state = feedReducer(loaded(cards('abcde')), {
    ...page,
    type: 'refreshed',
    cards: cards(fetched),
    nextCursor,
    keep,
  })
  expect([shown(state), state.lists.all.nextCursor]).toEqual([expected, cursor])
  expect(Object.keys(state.byId)).toHaveLength(expected.length)
})

test('a refresh replaces only what has changed, and lets new cards in one at a time', () => {
  const before = loaded(cards('ab'))
  const fetched = [...cards('xya'), card('b', { revised_at: 'today' })]
  const after = feedReducer(before, { ...page, type: 'refreshed', cards: fetched, held: ['y', 'x'] })
  expect(after.byId.a).toBe(before.byId.a)
  expect(after.revisedAt).toEqual({ b: 1 })
  expect([shown(after), shown(feedReducer(after, { type: 'letIn', now: 2 }))]).toEqual(['yab', 'xyab'])
})

test('an approved card stays away through a stale page, and comes back when its work has failed', () => {
  const asking = { kind: 'proposal', needs_decision: true }
  const refresh = (state: FeedViewState, fields = {}) =>
    feedReducer(state, { ...page, type: 'refreshed', cards: [card('a', { ...asking, ...fields })] })
  let state = feedReducer(loaded([card('a', asking)]), { type: 'decided', id: 'a', choice: 'approve' })
  expect(workingShelfCards(state)).toEqual([])
  state = feedReducer(state, { type: 'decisionSettled', id: 'a', waiting: true })
  state = refresh(feedReducer(state, { type: 'left', id: 'a' }))
  expect([shown(state), workingShelfCards(state)]).toMatchObject(['', [{ waiting: true }]])
  expect(shown(refresh(state, { attempt: 2 }))).toBe('a')
})

test('the shelf has running work first, then the queue, and a result in the row of its origin', () => {
  const queued = (id: string, position?: number) => card(id, { run: { status: 'queued', position } })
  const working = workingShelfCards(
    loaded([queued('d'), queued('c', 3), queued('b', 1), card('a', { state: 'working' })]),
  )
  const review = card('x:accept', { kind: 'question', needs_decision: true, result_of: 'a' })
  const rows = shelfRows(working, [card('r', { kind: 'result', result_of: 'a' }), review])
  expect(rows.map(({ card, label }) => `${card.id} ${label}`)).toEqual([
    'r Finished',
    'b Waiting',
    'c Waiting',
    'd Waiting',
  ])
})

test('a fresh first page of finished work keeps the later pages that it meets', () => {
  const known = { cards: cards('abcd'), cursor: 'third', paged: true }
  const met = withFinishedPage(known, { cards: cards('na'), nextCursor: 'second' }, false)
  expect([idsOf(met.cards), met.cursor]).toEqual(['nabcd', 'third'])
  expect(idsOf(withFinishedPage(known, { cards: cards('na'), nextCursor: null }, false).cards)).toBe('na')
})
