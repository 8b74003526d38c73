/**
 * Where the focus goes when something that floated is gone: to what had it last and is still there. What led to a
 * dialog, such as a menu, the command palette or another dialog, often isn't.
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
