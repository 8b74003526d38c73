import { type RefObject, useLayoutEffect, useState } from 'react'
import { coversArea, useNativePageCovered } from './useNativePageCovered'
import { useStableCallback } from './useStableCallback'

/**
 * Tells the main process where a view that it lays over this page belongs. Answers whether a dialog or a menu needs
 * that place: the view lies above everything that this page draws, and has to step aside then.
 */
export function useViewPlacement(
  area: RefObject<HTMLElement | null>,
  setBounds: (bounds: { x: number; y: number; width: number; height: number }) => Promise<unknown>,
): boolean {
  const place = useStableCallback(setBounds)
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
      // Fails only for a window that is going.
      place({ x, y, width, height }).catch(() => {})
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
  }, [place, area])

  return isCovered
}
