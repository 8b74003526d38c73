/** In heights of the seen part. What was read last stays in sight. */
const PAGES: Readonly<Record<string, number>> = { PageUp: -0.9, PageDown: 0.9 }

/**
 * A ref for the screen: whoever writes can page through the chat above. The text has no use for these keys until it is
 * longer than its box.
 */
export function readingKeys(screen: HTMLElement | null) {
  if (!screen) return
  const turnPage = ({ key, target }: KeyboardEvent) => {
    const step = PAGES[key]
    if (!step || !(target instanceof HTMLTextAreaElement) || target.scrollHeight > target.clientHeight) return
    const messages = screen.querySelector('[role="log"]')
    messages?.scrollBy({ top: step * messages.clientHeight })
  }
  screen.addEventListener('keydown', turnPage)
  return () => screen.removeEventListener('keydown', turnPage)
}
