/**
 * The cards that a view knows, and the lists that name them. Whatever a step leaves unchanged stays the same object,
 * so that only what changed is drawn again.
 */
import type { FeedChoice, FeedFilter } from '../../../../types'
import type { FeedCard, FeedError } from '../records'

export interface FeedViewState {
  lists: Record<FeedFilter, FeedList>
  byId: Record<string, FeedCard>
  /** The person's decisions, shown before the source confirms them. */
  marks: Record<string, FeedMark>
  exits: Record<string, FeedExit>
  /** New cards, waiting their turn to enter. The oldest first. */
  held: string[]
  enteredAt: Record<string, number>
  revisedAt: Record<string, number>
  errors: Record<string, string>
  notices: Record<string, { text: string; refused: boolean }>
  /** Cards that have left, though lists may name them. */
  gone: Record<string, FeedExit['kind']>
}

export interface FeedList {
  ids: string[]
  nextCursor: string | null
  status: 'idle' | 'loading' | 'ready'
  /** Why the last load failed. Earlier cards stay. */
  failure: (Pick<FeedError, 'message' | 'unavailable'> & { noTeam: boolean }) | null
}

export interface FeedMark {
  choice: FeedChoice
  phase: 'sending' | 'settled'
  waiting?: boolean
}

export interface FeedExit {
  /** Cards that ask nothing fold. */
  kind: FeedChoice | 'fold'
  /** Holds for a moment, rests until it can go without moving what is being read, and closes. */
  phase: 'hold' | 'rest' | 'closing'
}

const NO_LIST: FeedList = { ids: [], nextCursor: null, status: 'idle', failure: null }

export const emptyFeedState: FeedViewState = {
  lists: { all: NO_LIST, needs_decision: NO_LIST, working: NO_LIST, done: NO_LIST },
  byId: {},
  marks: {},
  exits: {},
  held: [],
  enteredAt: {},
  revisedAt: {},
  errors: {},
  notices: {},
  gone: {},
}

export function mergeFetchedCards(
  state: FeedViewState,
  cards: readonly FeedCard[],
  now?: number,
): Pick<FeedViewState, 'byId' | 'marks' | 'revisedAt'> {
  const changed = cards.filter(card => JSON.stringify(card) !== JSON.stringify(state.byId[card.id]))
  const isRevised = ({ id, revisedAt }: FeedCard) =>
    revisedAt && id in state.byId && revisedAt !== state.byId[id]!.revisedAt
  // Work that failed can be back with the person before any page has shown their decision.
  const isAnswered = ({ id, decision, attempt }: FeedCard) =>
    state.marks[id]?.phase === 'settled' && (decision || attempt > (state.byId[id]?.attempt ?? attempt))
  return {
    byId: withAll(
      state.byId,
      changed.map(card => [card.id, card]),
    ),
    marks: withoutAll(
      state.marks,
      cards.filter(isAnswered).map(({ id }) => id),
    ),
    revisedAt: withAll(
      state.revisedAt,
      now === undefined ? [] : changed.filter(isRevised).map(({ id }) => [id, now]),
    ),
  }
}

export function holdIncoming(
  { held, enteredAt }: FeedViewState,
  incoming: readonly string[],
  mayEnter: readonly string[],
  now: number,
): Pick<FeedViewState, 'held' | 'enteredAt'> {
  const fresh = [...new Set(incoming)].filter(id => mayEnter.includes(id) && !held.includes(id))
  if (fresh.length === 0) return { held, enteredAt }
  if (held.length > 0) return { held: [...held, ...fresh], enteredAt }
  return { held: fresh.slice(1), enteredAt: { ...enteredAt, [fresh[0]!]: now } }
}

export function pruneFeedState(state: FeedViewState): FeedViewState {
  const listed = new Set(Object.values(state.lists).flatMap(({ ids }) => ids))
  const unnamed = Object.keys(state.byId).filter(
    id => !listed.has(id) && !state.marks[id] && !state.exits[id],
  )
  if (unnamed.length === 0) return state
  return {
    ...state,
    byId: withoutAll(state.byId, unnamed),
    errors: withoutAll(state.errors, unnamed),
    notices: withoutAll(state.notices, unnamed),
    enteredAt: withoutAll(state.enteredAt, unnamed),
    revisedAt: withoutAll(state.revisedAt, unnamed),
    gone: withoutAll(state.gone, unnamed),
    held: state.held.filter(id => !unnamed.includes(id)),
  }
}

/** The card as it will be once the source has the person's decision. */
export function cardUnderMark(card: FeedCard, mark: FeedMark | undefined): FeedCard {
  if (!mark || !card.needsDecision) return card
  const startsWork = mark.choice === 'approve' && card.kind === 'proposal'
  return {
    ...card,
    needsDecision: false,
    state: startsWork ? 'working' : 'done',
    waiting: mark.waiting === true,
  }
}

export const asksForDecision = ({ byId, marks, exits }: FeedViewState, id: string): boolean =>
  byId[id]?.needsDecision === true && byId[id].canDecide && !marks[id] && !exits[id]

export const isFolded = ({ exits }: FeedViewState, id: string): boolean => exits[id]?.kind === 'fold'

/** The cards of a list that are on the screen. `hidden` are those that were dismissed on this computer. */
export function shownIds(
  { lists, byId, held, exits, gone }: FeedViewState,
  filter: FeedFilter,
  hidden: ReadonlySet<string>,
): string[] {
  const listsApproved = filter === 'working' || filter === 'done'
  return lists[filter].ids.filter(id => {
    const card = byId[id]
    if (!card || held.includes(id)) return false
    if (exits[id]) return true
    if (gone[id] && !(gone[id] === 'approve' && listsApproved)) return false
    return card.needsDecision || !(card.dismissed || hidden.has(id) || card.decision?.choice === 'dismiss')
  })
}

export function withoutAll<Value>(
  record: Record<string, Value>,
  keys: readonly string[],
): Record<string, Value> {
  if (!keys.some(key => key in record)) return record
  const rest = { ...record }
  for (const key of keys) delete rest[key]
  return rest
}

const withAll = <Value>(record: Record<string, Value>, entries: [string, Value][]) =>
  entries.length > 0 ? { ...record, ...Object.fromEntries(entries) } : record
