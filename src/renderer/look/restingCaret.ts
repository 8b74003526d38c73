const REST_AFTER_MS = 10_000

/**
 * A blinking caret makes three processes paint for as long as the window is open. As in the system's own fields, it
 * stops blinking some time after the last input.
 */
export function restCaret(): void {
  const { style } = document.documentElement
  let rest: ReturnType<typeof setTimeout> | undefined
  function wake() {
    style.removeProperty('caret-animation')
    clearTimeout(rest)
    rest = setTimeout(() => style.setProperty('caret-animation', 'manual'), REST_AFTER_MS)
  }
  for (const type of ['keydown', 'pointerdown', 'focus']) addEventListener(type, wake, { capture: true })
  wake()
}
