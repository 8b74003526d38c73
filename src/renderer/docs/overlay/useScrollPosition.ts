import { type RefObject, useEffect, useState } from 'react'
import { readScrollPosition, writeScrollPosition } from '../preferences'

const SCROLLER = '.docs-editor'

/** A document opens where the person left it. */
export function useScrollPosition(overlay: RefObject<HTMLElement | null>, path: string): void {
  const [opensAt] = useState(() => readScrollPosition(path))
  useEffect(() => {
    overlay.current!.querySelector(SCROLLER)?.scrollTo(0, opensAt)
  }, [overlay, opensAt])

  useEffect(() => {
    const root = overlay.current!
    const keep = ({ target }: Event) => {
      if (target instanceof Element && target.matches(SCROLLER)) writeScrollPosition(path, target.scrollTop)
    }
    root.addEventListener('scrollend', keep, true)
    return () => root.removeEventListener('scrollend', keep, true)
  }, [overlay, path])
}
