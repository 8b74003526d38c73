/** Nobody has read what has been there for less. Browsers give their own questions about as long. */
export const UNREAD_MS = 700

/** Its content takes no press yet. */
export const isUnread = (element: Element): boolean =>
  element.firstElementChild instanceof HTMLElement && element.firstElementChild.inert

/**
 * A ref for what appears unasked: it may come just where the person is clicking. It takes no press until it has been
 * in view, and left alone, for long enough to be read.
 */
export function yieldToClicks(element: HTMLElement | null): (() => void) | undefined {
  if (!element) return
  const ended = new AbortController()
  const listening = { capture: true, signal: ended.signal }
  let wait: ReturnType<typeof setTimeout> | undefined

  // Not `element` itself: inert as a whole, it would count as hidden, and a web page be shown over it.
  function hold(isHeld: boolean): void {
    for (const part of element!.children) if (part instanceof HTMLElement) part.inert = isHeld
  }
  function begin(): void {
    clearTimeout(wait)
    hold(true)
    if (!document.hidden) wait = setTimeout(hold, UNREAD_MS, false)
  }
  document.addEventListener('visibilitychange', begin, listening)
  window.addEventListener('pointerdown', () => isUnread(element) && begin(), listening)
  begin()
  return () => {
    clearTimeout(wait)
    ended.abort()
  }
}
