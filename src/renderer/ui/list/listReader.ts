/**
 * Keeps the place of a person who reads a long list. Only the rows near the seen part are on the page; plain
 * space stands for the others. Where the guess of their height was wrong, or a row changes later, the browser holds the
 * text that is being read in its place (scroll anchoring). So nothing here corrects the position, but for the two places
 * where the browser doesn't: the end, which the view follows, and the very top.
 */
import { listChange } from './listChange'
import { followsEnd } from './readingPlace'
import { nextRowWindow, type RowWindow } from './rowWindow'

export interface ListReaderNeeds<Item> {
  idOf: (item: Item) => string
  /** In pixels, for rows that haven't been on the page yet. */
  guessHeight: (item: Item) => number
  /**
   * With it the list is a log: it opens at its end and follows what comes there. New rows for which it holds take the view
   * to the end, wherever the person was reading. Without it the list opens at its top.
   */
  leadsToEnd?: (item: Item) => boolean
}

/** What has to be drawn. */
export interface ListView {
  rows: RowWindow
  /** The person has left the end. */
  isAway: boolean
}

/** Counted on until the list has been measured. */
const FIRST_HEIGHT = 900
/** Closer to the end than this, nobody needs help to get there. */
const FAR_FROM_END = 96
/** The wheel moves the list a little later, and not at all while the list is held at its end. */
const WHEEL_TAKES_MS = 200

/** `draw` is called when there is another view of the list. The elements come with `begin`. */
export function createListReader<Item>(
  first: readonly Item[],
  { idOf, guessHeight, leadsToEnd }: ListReaderNeeds<Item>,
  draw: () => void,
) {
  const measured = new Map<string, number>()
  const heightsOf = (items: readonly Item[]) =>
    items.map(item => measured.get(idOf(item)) ?? guessHeight(item))

  const isLog = leadsToEnd !== undefined
  let items = first
  let place = { top: 0, width: 0, height: FIRST_HEIGHT, fullHeight: 0, follows: isLog }
  /** A panel has taken the whole room. */
  let isHidden = false
  let view: ListView = { rows: firstDrawn(heightsOf(first), isLog), isAway: false }
  let scroller: HTMLElement
  /** Stands for the rows above those on the page. */
  let spaceAbove: HTMLElement
  let leavesEndUntil = 0

  // It reports after the layout and before the paint: what is put right then was never seen wrong.
  const sizes = new ResizeObserver(settle)

  function settle(resized: readonly ResizeObserverEntry[] = []): void {
    const wasHidden = isHidden
    isHidden = scroller.clientHeight === 0
    // Nothing in it has a size then, and it keeps its place.
    if (isHidden) return
    if (wasHidden && !place.follows) goBackToPlace()
    for (const { target, borderBoxSize } of resized) {
      const { row } = (target as HTMLElement).dataset
      if (row) measured.set(row, borderBoxSize[0]!.blockSize)
    }
    if (place.follows && !hasGoneUp()) scroller.scrollTop = scroller.scrollHeight
    look()
  }

  /** The list may be wider now. From its former width on, the browser holds the text in its place. */
  function goBackToPlace(): void {
    const { style } = scroller.parentElement!
    style.width = `${place.width}px`
    scroller.scrollTop = place.top
    style.width = ''
  }

  /** The person has scrolled up since the last look. After a change of size, `top` says nothing. */
  function hasGoneUp(): boolean {
    const { scrollTop, clientHeight, scrollHeight } = scroller
    return scrollTop < place.top && clientHeight === place.height && scrollHeight >= place.fullHeight
  }

  function look(): void {
    const { scrollTop: top, offsetWidth: width, clientHeight: height, scrollHeight: fullHeight } = scroller
    const follows =
      isLog && performance.now() > leavesEndUntil && followsEnd(place, { top, height, fullHeight })
    place = { top, width, height, fullHeight, follows }
    const seen = { top: top - spaceAbove.offsetTop, height }
    const rows = nextRowWindow(heightsOf(items), seen, view.rows)
    const isAway = isLog && !follows && fullHeight - height - top > FAR_FROM_END
    if (rows === view.rows && isAway === view.isAway) return
    view = { rows, isAway }
    draw()
  }

  function leaveEnd({ deltaY }: WheelEvent): void {
    if (deltaY >= 0 || scroller.scrollTop === 0) return
    place.follows = false
    leavesEndUntil = performance.now() + WHEEL_TAKES_MS
  }

  function goToEnd(): void {
    leavesEndUntil = 0
    place.follows = true
    settle()
  }

  /** A person who unfolds something wants to read it: it stays under the pointer. */
  function stayWhereUnfolded({ target }: MouseEvent): void {
    if (target instanceof Element && target.closest('[aria-expanded]')) place.follows = false
  }

  /** Keeps the same rows in view when others come above them. */
  function viewOf(now: readonly Item[]): ListView {
    // Other lists are sorted and filtered too, so their first row says nothing of what came above it.
    if (now === items || !isLog) return view
    const { earlier } = listChange(items, now, idOf)
    const { from, to } = view.rows
    return { ...view, rows: { from: from + earlier, to: to + earlier } }
  }

  return {
    viewOf,
    heightsOf,
    goToEnd,

    begin(list: HTMLElement, space: HTMLElement): () => void {
      scroller = list
      spaceAbove = space
      sizes.observe(list)
      list.addEventListener('scroll', look)
      list.addEventListener('wheel', leaveEnd, { passive: true })
      list.addEventListener('click', stayWhereUnfolded, true)
      return () => {
        sizes.disconnect()
        list.removeEventListener('scroll', look)
        list.removeEventListener('wheel', leaveEnd)
        list.removeEventListener('click', stayWhereUnfolded, true)
      }
    },

    /** For every row that comes onto the page, until the returned function is called. */
    watchRow(row: HTMLElement | null) {
      if (!row) return
      sizes.observe(row)
      return () => sizes.unobserve(row)
    },

    /** The list was drawn with these items. */
    update(now: readonly Item[]): void {
      if (now === items) return
      const { earlier, later } = listChange(items, now, idOf)
      view = viewOf(now)
      items = now
      if (isLog && later.some(leadsToEnd)) place.follows = true
      if (isLog && earlier > 0 && !place.follows)
        scroller.scrollTop = scroller.scrollHeight - (place.fullHeight - place.top)
      settle()
    },
  }
}

function firstDrawn(heights: readonly number[], atEnd: boolean): RowWindow {
  if (!atEnd) return nextRowWindow(heights, { top: 0, height: FIRST_HEIGHT }, { from: 0, to: 0 })
  const { length } = heights
  const fullHeight = heights.reduce((sum, height) => sum + height, 0)
  const end = { top: fullHeight - FIRST_HEIGHT, height: FIRST_HEIGHT }
  return nextRowWindow(heights, end, { from: length, to: length })
}
