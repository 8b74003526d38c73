/** Sends keys and mouse events to a page as if the person had used them. */
import type { EnginePage } from './browser/engineWindows'
import type { Point } from './geometry'

type Modifier = keyof typeof MODIFIERS

export interface KeyboardInputEvent {
  /** A key that types a character is sent as three events: down, the character, up. */
  type: 'keyDown' | 'char' | 'keyUp'
  /** A character, or a name such as "Enter" or "Left". */
  keyCode: string
  modifiers?: Modifier[]
}

/** The position is in the page's own pixels. */
export interface MouseInputEvent extends Point {
  type: 'mouseDown' | 'mouseUp' | 'mouseMove'
  button?: 'left' | 'middle' | 'right' | 'back' | 'forward'
  clickCount?: number
  modifiers?: Modifier[]
}

export type InputEvent = KeyboardInputEvent | MouseInputEvent

const MODIFIERS = { alt: 1, control: 2, meta: 4, shift: 8 }
const MOUSE = { mouseDown: 'mousePressed', mouseUp: 'mouseReleased', mouseMove: 'mouseMoved' } as const
const KEYS = { keyDown: 'rawKeyDown', char: 'char', keyUp: 'keyUp' } as const

const ALIASES: Record<string, string> = {
  Return: 'Enter',
  '\r': 'Enter',
  Esc: 'Escape',
  Space: ' ',
  Left: 'ArrowLeft',
  Up: 'ArrowUp',
  Right: 'ArrowRight',
  Down: 'ArrowDown',
}

/** The browser reacts to these numbers, not to the keys' names. */
const KEY_NUMBERS: Record<string, number> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  ' ': 32,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Delete: 46,
}

export function sendInput({ page, withKeyboard }: EnginePage, event: InputEvent): Promise<unknown> {
  const modifiers = (event.modifiers ?? []).reduce((sum, name) => sum | MODIFIERS[name], 0)
  if (!('keyCode' in event)) {
    const { type, x, y, button = type === 'mouseMove' ? 'none' : 'left', clickCount = 1 } = event
    const play = () =>
      page.send('Input.dispatchMouseEvent', { type: MOUSE[type], x, y, button, clickCount, modifiers })
    // A click moves the focus, which then goes back to where the person has it.
    return type === 'mouseMove' ? play() : withKeyboard(play)
  }
  const key = ALIASES[event.keyCode] ?? event.keyCode
  const character = key === 'Enter' ? '\r' : [...key].length === 1 ? key : ''
  return withKeyboard(() =>
    page.send('Input.dispatchKeyEvent', {
      type: KEYS[event.type],
      key,
      modifiers,
      text: event.type === 'char' ? character : undefined,
      windowsVirtualKeyCode:
        KEY_NUMBERS[key] ?? (/^[a-z\d]$/i.test(key) ? key.toUpperCase().charCodeAt(0) : 0),
    }),
  )
}
