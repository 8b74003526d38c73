/** Puts a surface out of sight with one key, and keeps count of what happens meanwhile. */
import { useEffect, useRef, useState } from 'react'
import { useStableCallback } from '../ui'

export const HIDE_KEY = 'H'

/** There the key is a letter, or chooses an entry. */
const HAS_OWN_KEYS = 'input, textarea, select, [contenteditable], [role$="dialog"], [role="menu"]'
/** Elements that stay in sight keep the focus. */
const STAYS = 'body, [data-stays-in-sight]'

/** `activity` names what goes on now. `signal` is whatever of it has begun since the surface was hidden. */
export function useSurfaceHide(surface: string | undefined, activity: readonly string[]) {
  const [hiding, setHiding] = useState<{ surface?: string; before: readonly string[]; since: string[] }>()
  const hidden = surface !== undefined && hiding?.surface === surface
  if (hiding && !hidden) setHiding(undefined)
  else if (hiding) {
    const news = activity.filter(entry => !hiding.before.includes(entry) && !hiding.since.includes(entry))
    if (news.length > 0) setHiding({ ...hiding, since: [...hiding.since, ...news] })
  }
  const show = () => setHiding(undefined)
  const toggle = useStableCallback(() =>
    setHiding(hidden ? undefined : { surface, before: activity, since: [] }),
  )

  const lastFocused = useRef<HTMLElement>(undefined)
  useEffect(() => {
    if (!surface) return
    function onKey(event: KeyboardEvent): void {
      const { key, target, defaultPrevented, metaKey, ctrlKey, altKey, repeat } = event
      if (key.toUpperCase() !== HIDE_KEY || defaultPrevented || metaKey || ctrlKey || altKey || repeat) return
      if (target instanceof Element && target.closest(HAS_OWN_KEYS)) return
      event.preventDefault()
      event.stopPropagation()
      toggle()
    }
    function onFocus({ target }: FocusEvent): void {
      if (target instanceof HTMLElement && !target.matches(STAYS)) lastFocused.current = target
    }
    const ending = new AbortController()
    const until = { signal: ending.signal, capture: true }
    window.addEventListener('keydown', onKey, until)
    document.addEventListener('focusin', onFocus, until)
    return () => ending.abort()
  }, [surface, toggle])

  useEffect(() => {
    if (!hidden) return
    const focused = document.activeElement
    if (focused instanceof HTMLElement && !focused.matches(STAYS)) focused.blur()
    return () => lastFocused.current?.focus({ preventScroll: true })
  }, [hidden])

  return { hidden, toggle, show, signal: hidden ? hiding.since : [] }
}
