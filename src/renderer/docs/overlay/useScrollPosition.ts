import { type RefObject, useEffect } from 'react'
import { readScrollPosition, writeScrollPosition } from '../preferences'

const SCROLLER = '.docs-editor'

/** A document opens where the person left it. */
export function useScrollPosition(overlay: RefObject<HTMLElement | null>, path: string): void {
  useEffect(() => {
    const root = overlay.current!
    // After a rename the editor makes a new scrolling area, which isn't there yet.
    const frame = requestAnimationFrame(() =>
      root.querySelector(SCROLLER)?.scrollTo(0, readScrollPosition(path)),
    )
    const keep = ({ target }: Event) => {
      if (target instanceof Element && target.matches(SCROLLER)) writeScrollPosition(path, target.scrollTop)
    }
    root.addEventListener('scrollend', keep, true)
    return () => {
      cancelAnimationFrame(frame)
      root.removeEventListener('scrollend', keep, true)
    }
  }, [overlay, path])
}
