/** Loads the lists of cards. Within a filter one load counts; the answer of any other is dropped. */

import { sleep } from '../../../lib/base/async/sleep'
import type { FeedCard, FeedPage } from '../../../lib/feed/view/records'
import { failureLine } from '../../../lib/feed/view/words/statusLines'
import type { FeedFilter } from '../../../types'
import type { FeedCore } from './core'

export type LoadMode = 'initial' | 'refresh' | 'reload'

const SECOND_TRY_MS = 600
const ACTIONS = { initial: 'loaded', refresh: 'refreshed', reload: 'reloaded' } as const

export function createLists({ client, cards, view, dispatch, live }: FeedCore) {
  const inFlight = new Map<FeedFilter, symbol>()
  /** The refresh after a running load. */
  const refreshWanted = new Map<FeedFilter, ReturnType<typeof followUp>>()
  const hadFirstLoad = new Set<FeedFilter>()
  let wasThemeAsked = false

  async function loadFeedList(filter: FeedFilter, mode: LoadMode): Promise<boolean> {
    if (inFlight.has(filter) && mode !== 'reload') {
      if (mode === 'refresh' && !refreshWanted.has(filter)) refreshWanted.set(filter, followUp(filter))
      return false
    }
    const token = Symbol()
    const counts = () => live.isMounted && inFlight.get(filter) === token
    inFlight.set(filter, token)
    if (mode !== 'refresh') dispatch({ type: 'loadStart', filter })

    let result = await client.list(filter)
    const isFirst = mode === 'initial' && !hadFirstLoad.has(filter)
    hadFirstLoad.add(filter)
    if (!result.ok && isFirst && !result.error.unavailable && !result.error.noTeam) {
      await sleep(SECOND_TRY_MS)
      if (counts()) result = await client.list(filter)
    }
    if (!counts()) return false

    inFlight.delete(filter)
    refreshWanted.get(filter)?.begin()
    refreshWanted.delete(filter)
    if (!result.ok) {
      const { message, unavailable, noTeam = false } = result.error
      dispatch({ type: 'loadFailed', filter, message, unavailable, noTeam })
      return false
    }
    const page = result.data
    takeHeadOf(page)
    const { focusedId, talkId } = view.getState()
    dispatch({
      type: ACTIONS[mode],
      filter,
      cards: page.cards,
      nextCursor: page.nextCursor,
      now: Date.now(),
      held: mode === 'refresh' && filter !== 'working' ? arrivals(filter, page.cards) : [],
      keep: [focusedId, talkId, live.readingId].filter(id => id !== null),
    })
    return true
  }

  function followUp(filter: FeedFilter): { begin(): void; done: Promise<unknown> } {
    let begin = () => {}
    const due = new Promise(resolve => {
      begin = () => setTimeout(resolve)
    })
    return { begin, done: due.then(() => live.isMounted && refreshList(filter)) }
  }

  /** Resolves once the list is fresh, if need be after a load that runs. */
  function refreshList(filter: FeedFilter): Promise<unknown> {
    const load = loadFeedList(filter, 'refresh')
    return refreshWanted.get(filter)?.done ?? load
  }

  /** The page's new cards in front of the known ones, the oldest first. */
  function arrivals(filter: FeedFilter, page: readonly FeedCard[]): string[] {
    const { ids, status } = cards.getState().lists[filter]
    if (status !== 'ready' || live.isWatchingRound) return []
    const firstKnown = page.findIndex(({ id }) => ids.includes(id))
    return (firstKnown < 0 ? page : page.slice(0, firstKnown)).map(({ id }) => id).reverse()
  }

  function takeHeadOf({ theme, counts }: FeedPage): void {
    if (counts) view.setState({ counts })
    if (theme && !live.isThemeLocked) view.setState({ theme })
    if (theme || wasThemeAsked) return
    wasThemeAsked = true
    void client.theme().then(result => {
      if (result.ok && live.isMounted && !live.isThemeLocked && !view.getState().theme)
        view.setState({ theme: result.data })
    })
  }

  async function loadMore(): Promise<void> {
    const { filter, more } = view.getState()
    const cursorNow = () => cards.getState().lists[filter].nextCursor
    const cursor = cursorNow()
    if (!cursor || more.loading) return
    view.setState({ more: { loading: true, error: null } })
    const result = await client.list(filter, cursor)
    // A reload may have begun the list anew meanwhile.
    if (result.ok && cursorNow() === cursor) {
      const { cards, nextCursor } = result.data
      dispatch({
        type: 'loadedMore',
        filter,
        cards,
        nextCursor: nextCursor === cursor ? null : nextCursor,
        now: Date.now(),
      })
    }
    view.setState({ more: { loading: false, error: result.ok ? null : failureLine(result.error) } })
  }

  /** What is on the screen: the chosen list, and the shelf. */
  async function refresh(): Promise<void> {
    const { filter, changeTick } = view.getState()
    view.setState({ changeTick: changeTick + 1 })
    await Promise.all([...new Set([filter, 'working'] as const)].map(refreshList))
  }

  return { loadFeedList, loadMore, refresh }
}

export type FeedLists = ReturnType<typeof createLists>
