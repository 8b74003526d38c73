import { type RefObject, useEffect, useLayoutEffect, useState } from 'react'
import type { Bridge } from '../../../../bridge/page'
import { coversArea, useNativePageCovered } from '../../ui'

/**
 * Tells the main process where the page's view belongs, and takes the view away while a dialog or a menu needs that
 * place: it lies above everything that this page draws. Answers whether it has stepped aside.
 */
export function usePagePlacement(
  bridge: Bridge,
  area: RefObject<HTMLElement | null>,
  showsWeb: boolean,
): boolean {
  const hasOverlay = useNativePageCovered()
  const [isCovered, setCovered] = useState(false)

  useLayoutEffect(() => {
    if (!hasOverlay) return setCovered(false)
    // Menus find their place after they are drawn, and open further menus.
    let frame = 0
    const look = () => {
      setCovered(area.current !== null && coversArea(area.current))
      frame = requestAnimationFrame(look)
    }
    look()
    return () => cancelAnimationFrame(frame)
  }, [hasOverlay, area])

  useLayoutEffect(() => {
    const element = area.current!
    const report = () => {
      const { x, y, width, height } = element.getBoundingClientRect()
      bridge.browserSetBounds({ x, y, width, height }).catch(closing)
    }
    // The area moves without changing its size when the view beside it does, or the row of panels scrolls.
    const observer = new ResizeObserver(report)
    const row = element.closest('aside')?.parentElement
    for (const watched of [element, ...(row ? [row, ...row.children] : [])]) observer.observe(watched)
    row?.addEventListener('scroll', report)
    report()
    return () => {
      observer.disconnect()
      row?.removeEventListener('scroll', report)
    }
  }, [bridge, area])

  const isVisible = showsWeb && !isCovered
  useEffect(() => void bridge.browserSetVisible(isVisible, true, true).catch(closing), [bridge, isVisible])
  useEffect(() => () => void bridge.browserSetVisible(false, false, false).catch(closing), [bridge])
  return isCovered
}

/** These fail only for a window that is going. */
const closing = () => {}
