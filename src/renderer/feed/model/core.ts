/** What all parts of a feed's model share. */
import { createStore } from 'zustand/vanilla'
import { normalizeFeedAbilities } from '../../../lib/feed/view/read/answers'
import type { FeedCard, FeedCounts, FeedTheme, FeedViewAbilities } from '../../../lib/feed/view/records'
import { emptyFeedState } from '../../../lib/feed/view/state/cardState'
import { type FeedAction, feedReducer } from '../../../lib/feed/view/state/reducer'
import type { FeedFilter } from '../../../types'
import type { FeedClient } from '../client/feedClient'

/** The list brings this card, or its own top, into view. */
export interface Reveal {
  id: string | null
  mode?: 'nearest' | 'center'
}

export interface ViewState {
  filter: FeedFilter
  counts: FeedCounts
  theme: FeedTheme | null
  themeError: string | null
  abilities: FeedViewAbilities
  /** `waiting` is the card with the setup's open question. */
  setup: { running: boolean; waiting: string | null }
  /** The clock for ages. */
  now: number
  /** Counts the times that the source has changed. */
  changeTick: number
  focusedId: string | null
  reveal: Reveal | null
  talkId: string | null
  /** Counts repeated openings too: each gives the field the focus. */
  talksOpened: number
  expanded: ReadonlySet<string>
  /** The open card on the shelf. */
  shelfCardId: string | null
  isShelfOpen: boolean
  isTeamOpen: boolean
  /** A line that floats over the list. */
  status: string | null
  more: { loading: boolean; error: string | null }
}

export type FeedCore = ReturnType<typeof createFeedCore>

export function createFeedCore(client: FeedClient) {
  const cards = createStore(() => emptyFeedState)
  const view = createStore<ViewState>(() => ({
    filter: 'all',
    counts: {},
    theme: null,
    themeError: null,
    abilities: normalizeFeedAbilities(null),
    setup: { running: false, waiting: null },
    now: Date.now(),
    changeTick: 0,
    focusedId: null,
    reveal: null,
    talkId: null,
    talksOpened: 0,
    expanded: new Set(),
    shelfCardId: null,
    isShelfOpen: false,
    isTeamOpen: false,
    status: null,
    more: { loading: false, error: null },
  }))
  const dispatch = (action: FeedAction) => cards.setState(state => feedReducer(state, action), true)

  return {
    client,
    cards,
    view,
    dispatch,
    /** Facts that don't redraw anything. */
    live: {
      isMounted: false,
      /** While the goal is saved, an earlier page must not bring the old one back. */
      isThemeLocked: false,
      /** The card under the pointer, or the one that last took the focus. */
      readingId: null as string | null,
      /** The person watches cards being written, so new ones enter at once. */
      isWatchingRound: false,
      /** A talk was just opened. */
      wantsTalkFocus: false,
      /** The cards on the screen, as the list last told. */
      visibleIds: [] as readonly string[],
      /** When a key last decided about a card, by `performance.now()`, unless the person has moved on since. */
      decidedAt: Number.NEGATIVE_INFINITY,
      /** Whether enough of the card is on the screen to read it. Set by the list. */
      isInView: (_id: string): boolean => true,
      /** Whether the card can close without moving what is being read. Set by the list. */
      mayLeave: (_id: string): boolean => true,
    },
    takeCard: (card: FeedCard | null) =>
      void (card && dispatch({ type: 'cardChanged', card, now: Date.now() })),
    showError: (id: string, message: string | null) => dispatch({ type: 'errorChanged', id, message }),
  }
}
