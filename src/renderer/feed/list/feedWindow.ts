/**
 * The part of a feed that is on the page, and the place of the person in it. Only the rows near the screen are drawn;
 * plain space stands for the others. The shared list can't do this: it knows no card that has to stay still.
 */
import type { Reveal } from '../model/core'
import type { FeedSession, Row } from '../model/session'
import {
  anchorScroll,
  captureScroll,
  cardElement,
  type ScrollCapture,
  type ScrollElements,
  screenTopOf,
  visibleCards,
} from './anchorScroll'

const AHEAD = 900
const FIRST_HEIGHT = 800
const AT_TOP = 80
const ABOVE_REVEALED = 64
const BELOW_REVEALED = 24
const TALK_IN_HAND = '.feed-talk:focus-within'

/** `draw` is called when other rows have to be on the page. */
export function createFeedWindowedList(
  session: FeedSession,
  estimate: (row: Row) => number,
  draw: () => void,
) {
  const { live } = session
  const heights = new Map<string, number>()
  let elements: ScrollElements
  let rows: readonly Row[] = []
  /** Where each row begins, and where the last one ends. */
  let offsets = [0]
  /** The row at the top of the screen: a position would shift when rows come in above. */
  let place = { key: '', within: 0, height: FIRST_HEIGHT }
  let drawn = ''
  let capture: ScrollCapture | null = null
  let wantsFocus: string | null = null
  /** Cards that came in among the others and haven't been on the screen yet. */
  const arrived = new Set<string | undefined>()

  function takeRows(now: readonly Row[]): void {
    const known = new Set(rows.map(({ cardId }) => cardId))
    // Cards behind the last known one are an older page.
    const lastKnown = now.findLastIndex(({ cardId }) => cardId && known.has(cardId))
    for (const [at, { cardId }] of now.entries())
      if (at < lastKnown && cardId && !known.has(cardId)) arrived.add(cardId)
    rows = now
    const keys = new Set(rows.map(({ key }) => key))
    for (const key of heights.keys()) if (!keys.has(key)) heights.delete(key)
    layOut()
  }

  function layOut(): void {
    offsets = [0]
    for (const row of rows) offsets.push(offsets.at(-1)! + (heights.get(row.key) ?? estimate(row)))
  }

  function firstReaching(offset: number): number {
    const row = offsets.findIndex(bottom => bottom > offset)
    return row < 0 ? Math.max(0, rows.length - 1) : Math.max(0, row - 1)
  }

  function windowNow() {
    const row = rows.findIndex(({ key }) => key === place.key)
    const top = row < 0 ? scrolled() : offsets[row]! + place.within
    const start = firstReaching(top - AHEAD)
    const end = Math.min(rows.length, firstReaching(top + place.height + AHEAD) + 1)
    const unseen = rows.filter(({ cardId }, at) => arrived.has(cardId) && offsets[at]! < top).length
    return { start, end, padTop: offsets[start]!, padBottom: offsets.at(-1)! - offsets[end]!, unseen }
  }

  const scrolled = () => (elements ? elements.scroller.scrollTop - elements.list.offsetTop : 0)

  /** At the top, while reading no card, a person who asked for cards watches them come in. */
  function followsTop(): boolean {
    const isExpecting =
      session.rounds.state.getState().place === 'top' || session.view.getState().setup.running
    const isPosting = document.activeElement?.closest('.feed-post')
    return elements.scroller.scrollTop < AT_TOP && Boolean(isPosting || (isExpecting && !live.readingId))
  }

  /** While a panel hides the list, nothing in it has a size, and it keeps its place. */
  const isHidden = () => elements.scroller.clientHeight === 0

  function settle(): void {
    if (isHidden()) return
    capture = anchorScroll(elements, followsTop() ? null : capture, live.readingId)
    look()
  }

  function look(): void {
    const { scroller } = elements
    const top = scrolled()
    const row = firstReaching(top)
    place = {
      key: rows[row]?.key ?? '',
      within: top - offsets[row]!,
      height: scroller.clientHeight || FIRST_HEIGHT,
    }
    const visible = visibleCards(scroller)
    live.visibleIds = visible.map(({ dataset }) => dataset.cardId!)
    for (const card of visible) if (screenTopOf(card, scroller) >= 0) arrived.delete(card.dataset.cardId)
    if (JSON.stringify(windowNow()) !== drawn) draw()
  }

  // It reports between layout and paint, so that corrections are never seen.
  const sizes = new ResizeObserver(entries => {
    if (isHidden()) return
    let talkGrewBy = 0
    for (const { target, borderBoxSize } of entries) {
      const { row } = (target as HTMLElement).dataset
      if (!row) continue
      const height = borderBoxSize[0]!.blockSize
      if (target.querySelector(TALK_IN_HAND)) talkGrewBy = height - (heights.get(row) ?? height)
      heights.set(row, height)
    }
    layOut()
    settle()
    if (talkGrewBy > 0) followTalk(talkGrewBy)
  })

  /** Keeps the end of a growing answer on the screen, unless the person has scrolled away. */
  function followTalk(grewBy: number): void {
    const { scroller } = elements
    const talk = scroller.querySelector<HTMLElement>(TALK_IN_HAND)!
    const below = screenTopOf(talk, scroller) + talk.offsetHeight - scroller.clientHeight
    if (below > 0 && below <= grewBy + BELOW_REVEALED) scrollTo(scroller.scrollTop + below + BELOW_REVEALED)
  }

  /** Half of the card, or half of the screen if the card is taller. */
  function isInView(id: string): boolean {
    const { scroller } = elements
    const card = cardElement(scroller, id)
    if (!card) return false
    const top = screenTopOf(card, scroller)
    const seen = Math.min(top + card.offsetHeight, scroller.clientHeight) - Math.max(top, 0)
    return seen >= Math.min(card.offsetHeight, scroller.clientHeight) / 2
  }

  function mayLeave(id: string): boolean {
    const { readingId, visibleIds } = live
    if (id === readingId && visibleIds.includes(id)) return false
    const isAboveReading =
      visibleIds.includes(id) && visibleIds.indexOf(id) < visibleIds.indexOf(readingId ?? '')
    // A card above closes only if the list can scroll up by it.
    return (
      !isAboveReading ||
      elements.scroller.scrollTop >= (cardElement(elements.scroller, id)?.offsetHeight ?? 0)
    )
  }

  function scrollTo(top: number): void {
    elements.scroller.scrollTop = Math.max(0, top)
    capture = captureScroll(elements, live.readingId)
    look()
  }

  /** `nearest` scrolls as little as possible. Both show the beginning of a row that is taller than the screen. */
  function scrollToIndex(index: number, mode: Reveal['mode'] = 'nearest'): void {
    const { scroller, list } = elements
    const latest = list.offsetTop + offsets[index]! - ABOVE_REVEALED
    const earliest = list.offsetTop + offsets[index + 1]! - scroller.clientHeight
    const { scrollTop } = scroller
    const nearest = scrollTop < earliest ? earliest + BELOW_REVEALED : scrollTop
    const center = Math.round((latest + ABOVE_REVEALED + earliest) / 2)
    scrollTo(Math.min(latest, mode === 'center' ? center : nearest))
  }

  function giveFocus(): void {
    const card = wantsFocus && cardElement(elements.scroller, wantsFocus)
    if (!card) return
    wantsFocus = null
    card.focus({ preventScroll: true })
  }

  return {
    /** What has to be drawn of these rows. */
    viewOf(now: readonly Row[]) {
      if (now !== rows) takeRows(now)
      const window = windowNow()
      drawn = JSON.stringify(window)
      return window
    },

    begin(given: ScrollElements): () => void {
      elements = given
      const { scroller } = elements
      Object.assign(live, { isInView, mayLeave })
      sizes.observe(scroller)
      // Comes at most once in a frame.
      scroller.addEventListener('scroll', settle, { passive: true })
      return () => {
        sizes.disconnect()
        scroller.removeEventListener('scroll', settle)
        Object.assign(live, { visibleIds: [], isInView: () => true, mayLeave: () => true })
      }
    },

    /** For every element whose height counts. Answers how to end it. */
    measure(element: HTMLElement | null) {
      if (!element) return
      sizes.observe(element)
      return () => sizes.unobserve(element)
    },

    afterDrawing(): void {
      settle()
      giveFocus()
    },

    /** The person has turned to another card. */
    read(id: string | null): void {
      if (id === capture?.anchor?.id && id === live.readingId) return
      live.readingId = id
      settle()
    },

    reveal({ id, mode }: Reveal): void {
      const index = rows.findIndex(({ cardId }) => cardId === id)
      wantsFocus = id
      if (index < 0) scrollTo(0)
      else scrollToIndex(index, mode)
      giveFocus()
    },
  }
}
