import { useCallback, useLayoutEffect, useRef, useState } from 'react'
import { listChange } from './listChange'
import { followsEnd } from './readingPlace'
import { nextRowWindow, type RowWindow, sumOf } from './rowWindow'

export interface LongListRows<Item> {
  items: readonly Item[]
  idOf: (item: Item) => string
  /** In pixels, for rows that haven't been on the page yet. */
  guessHeight: (item: Item) => number
  /** New rows of this kind take the view to the end, wherever the person was reading. */
  leadsToEnd: (item: Item) => boolean
}

/** Counted on until the list has been measured. */
const FIRST_VIEW = 900
/** Closer to the end than this, nobody needs help to get there. */
const FAR_FROM_END = 96

/**
 * Which rows are on the page, and where the view is. Only rows near the seen part are drawn; plain space stands for the
 * others. Where the guess of their height was wrong, or a row changes later, the browser holds the text that is being
 * read in its place (scroll anchoring). So nothing here corrects the position, but for the two places where the browser
 * doesn't: at the end, which the view follows, and at the very top.
 */
export function useLongList<Item>({ items, idOf, guessHeight, leadsToEnd }: LongListRows<Item>) {
  const scroller = useRef<HTMLDivElement>(null)
  /** Stands for the rows above those that are drawn. */
  const spaceAbove = useRef<HTMLDivElement>(null)
  const measured = useRef(new Map<string, number>())
  const place = useRef({ top: 0, height: FIRST_VIEW, fullHeight: 0, follows: true })
  const [isAway, setIsAway] = useState(false)

  const heights = items.map(item => measured.current.get(idOf(item)) ?? guessHeight(item))
  const [shown, setShown] = useState<RowWindow>(() => {
    const { length } = heights
    const end = { top: sumOf(heights, 0, length) - FIRST_VIEW, height: FIRST_VIEW }
    return nextRowWindow(heights, end, { from: length, to: length })
  })
  const drawn = useRef({ items, heights })

  const look = useCallback(() => {
    const { scrollTop: top, clientHeight: height, scrollHeight: fullHeight } = scroller.current!
    const follows = followsEnd(place.current, { top, height, fullHeight })
    place.current = { top, height, fullHeight, follows }
    setIsAway(!follows && fullHeight - height - top > FAR_FROM_END)
    const view = { top: top - spaceAbove.current!.offsetTop, height }
    setShown(before => nextRowWindow(drawn.current.heights, view, before))
  }, [])

  const settle = useCallback(() => {
    if (place.current.follows) scroller.current!.scrollTop = scroller.current!.scrollHeight
    look()
  }, [look])

  const goToEnd = useCallback(() => {
    place.current.follows = true
    settle()
  }, [settle])

  // Sizes are told after the layout and before the paint: what is put right here was never seen wrong.
  const [sizes] = useState(
    () =>
      new ResizeObserver(entries => {
        for (const { target, borderBoxSize } of entries)
          measured.current.set((target as HTMLElement).dataset.row ?? '', borderBoxSize[0]!.blockSize)
        settle()
      }),
  )
  const watchSize = useCallback(
    (element: HTMLElement | null) => {
      if (!element) return
      sizes.observe(element)
      return () => sizes.unobserve(element)
    },
    [sizes],
  )
  useLayoutEffect(() => watchSize(scroller.current), [watchSize])

  useLayoutEffect(() => {
    const { items: before } = drawn.current
    drawn.current = { items, heights }
    if (before === items) return
    const { hasEarlier, later } = listChange(before, items, idOf)
    if (later.some(leadsToEnd)) place.current.follows = true
    const { top, fullHeight, follows } = place.current
    if (hasEarlier && !follows)
      scroller.current!.scrollTop = scroller.current!.scrollHeight - (fullHeight - top)
    settle()
  })

  return {
    scroller,
    spaceAbove,
    watchSize,
    look,
    goToEnd,
    isAway,
    shown,
    heightAbove: sumOf(heights, 0, shown.from),
    heightBelow: sumOf(heights, shown.to, heights.length),
  }
}
