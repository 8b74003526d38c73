import type { FeedChoice, FeedFilter } from '../../../../types'
import type { FeedCard } from '../records'
import {
  type FeedExit,
  type FeedList,
  type FeedViewState,
  holdIncoming,
  mergeFetchedCards,
  pruneFeedState,
  withoutAll,
} from './cardState'

interface Page {
  filter: FeedFilter
  cards: FeedCard[]
  nextCursor: string | null
  now: number
  /** Cards to let in one by one. */
  held?: string[]
  /** Cards being read, which stay even if the source no longer lists them. */
  keep?: readonly string[]
}

export type FeedAction =
  | { type: 'loadStart'; filter: FeedFilter }
  | ({ type: 'loadFailed'; filter: FeedFilter } & NonNullable<FeedList['failure']>)
  | ({ type: 'loaded' | 'refreshed' | 'reloaded' | 'loadedMore' } & Page)
  | { type: 'letIn'; now: number }
  /** A newer copy, from the answer to something the person did. */
  | { type: 'cardChanged'; card: FeedCard; now: number }
  | { type: 'posted'; card: FeedCard }
  | { type: 'decided'; id: string; choice: FeedChoice }
  | { type: 'decisionSettled'; id: string; waiting: boolean }
  | { type: 'decisionFailed'; id: string; message: string }
  | { type: 'folded' | 'restored' | 'left'; id: string }
  | { type: 'exitWentOn'; id: string; phase: FeedExit['phase'] }
  | { type: 'errorChanged'; id: string; message: string | null }
  | { type: 'noticeChanged'; id: string; notice: FeedViewState['notices'][string] | null }

export function feedReducer(state: FeedViewState, action: FeedAction): FeedViewState {
  switch (action.type) {
    case 'loadStart': {
      const { status } = state.lists[action.filter]
      return status === 'ready' ? state : withList(state, action.filter, { status: 'loading', failure: null })
    }
    case 'loadFailed': {
      const { filter, message, unavailable, noTeam } = action
      const status = state.lists[filter].status === 'ready' ? 'ready' : 'idle'
      return withList(state, filter, { status, failure: { message, unavailable, noTeam } })
    }
    case 'loaded':
    case 'reloaded':
      return withPage(state, action, { ids: idsOf(action.cards), nextCursor: action.nextCursor })
    case 'refreshed':
      return withPage(state, action, refreshedList(state, action))
    case 'loadedMore': {
      const ids = [...new Set([...state.lists[action.filter].ids, ...idsOf(action.cards)])]
      return withPage(state, action, { ids, nextCursor: action.nextCursor })
    }
    case 'letIn': {
      const [first, ...held] = state.held
      return first ? { ...state, held, enteredAt: put(state.enteredAt, first, action.now) } : state
    }
    case 'cardChanged': {
      // The mark stays until a page confirms it: a page from before the decision may still be on its way.
      const { byId, revisedAt } = mergeFetchedCards(state, [action.card], action.now)
      return { ...state, byId, revisedAt }
    }
    case 'posted': {
      const { card } = action
      const ids = [...new Set([card.id, ...state.lists.all.ids])]
      return withList({ ...state, byId: put(state.byId, card.id, card) }, 'all', { ids })
    }
    default:
      return reduceCard(state, action)
  }
}

function reduceCard(state: FeedViewState, action: Extract<FeedAction, { id: string }>): FeedViewState {
  const { id } = action
  const { byId, marks, exits, errors, gone } = state
  switch (action.type) {
    case 'decided':
      return {
        ...state,
        marks: put(marks, id, { choice: action.choice, phase: 'sending' }),
        exits: put(exits, id, { kind: action.choice, phase: 'hold' }),
        errors: put(errors, id, null),
      }
    case 'decisionSettled':
      return {
        ...state,
        marks: put(marks, id, marks[id] && { ...marks[id], phase: 'settled', waiting: action.waiting }),
      }
    case 'decisionFailed':
      return {
        ...state,
        marks: put(marks, id, null),
        exits: put(exits, id, null),
        gone: put(gone, id, null),
        errors: put(errors, id, action.message),
      }
    case 'folded':
      return { ...state, exits: put(exits, id, { kind: 'fold', phase: 'hold' }) }
    case 'restored':
      return {
        ...state,
        exits: put(exits, id, null),
        byId: put(byId, id, byId[id] && { ...byId[id], dismissed: false }),
      }
    case 'exitWentOn':
      return { ...state, exits: put(exits, id, exits[id] && { ...exits[id], phase: action.phase }) }
    case 'left':
      return exits[id]
        ? { ...state, exits: put(exits, id, null), gone: put(gone, id, exits[id].kind) }
        : state
    case 'errorChanged':
      return { ...state, errors: put(errors, id, action.message) }
    case 'noticeChanged':
      return { ...state, notices: put(state.notices, id, action.notice) }
  }
}

function withPage(
  state: FeedViewState,
  { filter, cards, now, held = [] }: Page,
  list: Pick<FeedList, 'ids' | 'nextCursor'>,
): FeedViewState {
  const merged = mergeFetchedCards(state, cards, now)
  const backWithPerson = idsOf(
    cards.filter(
      ({ id, needsDecision }) => needsDecision && !merged.marks[id] && state.exits[id]?.phase !== 'hold',
    ),
  )
  const before = state.lists[filter].ids
  const isSame = before.length === list.ids.length && before.every((id, at) => id === list.ids[at])
  const next = {
    ...state,
    ...merged,
    ...holdIncoming(state, held, list.ids, now),
    exits: withoutAll(state.exits, backWithPerson),
    gone: withoutAll(state.gone, backWithPerson),
  }
  return pruneFeedState(
    withList(next, filter, { ...list, ids: isSame ? before : list.ids, status: 'ready', failure: null }),
  )
}

/**
 * A fresh first page for a list that is being read. Known cards keep their order whatever the source's is by now, a new
 * one goes in front of the card that follows it on the page, and the older pages stay.
 */
function refreshedList({ lists, exits }: FeedViewState, { filter, cards, nextCursor, keep = [] }: Page) {
  const before = lists[filter]
  const page = idsOf(cards)
  const lastKnown = page.findLast(id => before.ids.includes(id))
  const covered = nextCursor && lastKnown ? before.ids.indexOf(lastKnown) + 1 : before.ids.length
  const ids = before.ids.filter(
    (id, at) => at >= covered || page.includes(id) || exits[id] || keep.includes(id),
  )
  let index = lastKnown ? ids.indexOf(lastKnown) + 1 : 0
  for (const id of page.toReversed()) {
    if (ids.includes(id)) index = ids.indexOf(id)
    else ids.splice(index, 0, id)
  }
  return { ids, nextCursor: covered < before.ids.length ? before.nextCursor : nextCursor }
}

const idsOf = (cards: readonly FeedCard[]) => [...new Set(cards.map(({ id }) => id))]

const withList = (state: FeedViewState, filter: FeedFilter, change: Partial<FeedList>): FeedViewState => ({
  ...state,
  lists: { ...state.lists, [filter]: { ...state.lists[filter], ...change } },
})

/** Null or undefined removes it. */
export const put = <Value>(
  record: Record<string, Value>,
  key: string,
  value: NoInfer<Value> | null | undefined,
): Record<string, Value> =>
  value === null || value === undefined ? withoutAll(record, [key]) : { ...record, [key]: value }
