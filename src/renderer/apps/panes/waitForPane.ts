/** Waits until `find` returns something from the drawn page. Null after a timeout. */
export const waitForPane = <Found>(
  find: () => Found | null | undefined,
  timeoutMs = 2400,
): Promise<Found | null> =>
  new Promise(resolve => {
    const watch = new MutationObserver(look)
    const timer = setTimeout(finish, timeoutMs, null)
    function look(): void {
      const found = find()
      if (found) finish(found)
    }
    function finish(found: Found | null): void {
      watch.disconnect()
      clearTimeout(timer)
      resolve(found)
    }
    watch.observe(document.body, { subtree: true, childList: true, attributes: true })
    look()
  })
