import type { KeyPress } from '../navigation/chromeShortcuts'
import type { Shortcut } from './contribution'

/** The shortcut of an area that a key press means, if any. */
export function findShortcut(
  press: KeyPress & { code: string },
  shortcuts: readonly Shortcut[],
): Shortcut | undefined {
  if (!press.ctrlKey && !press.metaKey) return undefined
  // With Option a Mac writes another character: ø for o.
  const letter = press.altKey && press.metaKey ? /^Key(.)$/.exec(press.code)?.[1] : undefined
  const key = (letter ?? press.key).toLowerCase()
  const pressed = keysOf({ key, alt: press.altKey, shift: press.shiftKey })
  return shortcuts.find(shortcut => keysOf(shortcut) === pressed)
}

export const keysOf = ({ key, alt, shift }: Omit<Shortcut, 'run'>): string =>
  `${alt ? 'alt+' : ''}${shift ? 'shift+' : ''}${key}`
