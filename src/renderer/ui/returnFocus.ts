/**
 * Where the focus goes when a menu or a dialog closes: to the last element that had it and still exists. The one that
 * opened a dialog often doesn't, such as an entry of a menu.
 */

/** In the order in which they had the focus. */
const focused = new Set<HTMLElement>()

globalThis.document?.addEventListener(
  'focusin',
  ({ target }) => {
    for (const element of focused) if (!element.isConnected || element === target) focused.delete(element)
    focused.add(target as HTMLElement)
  },
  { capture: true },
)

/** For a screen that has come while something floats above it. */
export function takeFocusNext(element: HTMLElement): void {
  focused.delete(element)
  focused.add(element)
}

/** Leaves the focus where it is if something has taken it already. */
export function returnFocus(): void {
  for (const element of [...focused].reverse()) {
    if (document.activeElement !== document.body) return
    // What can't be focused any more is passed over.
    element.focus()
  }
}
