/** Shortcuts as callers write them ("Alt+CommandOrControl+9"), as keyboards send them and as people read them. */
import type { KeyStroke, Modifiers } from './page/keyStroke'

export interface Accelerator extends Modifiers {
  /** The key's name as in a keyboard event, in lower case. */
  key: string
}

const MODIFIERS: Record<string, keyof Modifiers> = {
  command: 'meta',
  cmd: 'meta',
  super: 'meta',
  control: 'control',
  ctrl: 'control',
  alt: 'alt',
  option: 'alt',
  shift: 'shift',
}

const KEY_NAMES: Record<string, string> = { plus: '+', space: ' ', esc: 'escape', return: 'enter' }
const KNOWN_KEY = /^([ -~]|f([1-9]|1[0-2])|escape|enter|tab)$/

export function parseAccelerator(text: string, platform = process.platform): Accelerator {
  const names = text.toLowerCase().split('+')
  const last = names.pop()!
  const key = KEY_NAMES[last] ?? last
  const usual = platform === 'darwin' ? 'meta' : 'control'
  const held = names.map(name => (/^(commandorcontrol|cmdorctrl)$/.test(name) ? usual : MODIFIERS[name]))
  if (!KNOWN_KEY.test(key) || held.includes(undefined)) throw new TypeError(`"${text}" is no shortcut.`)
  return {
    key,
    control: held.includes('control'),
    alt: held.includes('alt'),
    shift: held.includes('shift'),
    meta: held.includes('meta'),
  }
}

export function isPressed({ key, control, alt, shift, meta }: Accelerator, stroke: KeyStroke): boolean {
  if (stroke.control !== control || stroke.alt !== alt || stroke.meta !== meta) return false
  const typed = stroke.key.toLowerCase()
  // Which signs need Shift depends on the keyboard. The plus shares its key with the equals sign on many.
  if (/^[^a-z\d ]$/.test(key)) return typed === key || (key === '+' && typed === '=')
  // With Option held, or in another alphabet, a key types something other than its own letter.
  const engraved = /^[a-z]$/.test(typed) ? typed : stroke.code.replace(/^(Key|Digit)/, '').toLowerCase()
  return stroke.shift === shift && (typed === key || engraved === key)
}

export function acceleratorLabel(accelerator: Accelerator, platform = process.platform): string {
  const { key } = accelerator
  const name = key === ' ' ? 'Space' : key[0]!.toUpperCase() + key.slice(1)
  const held = (signs: Record<keyof Modifiers, string>) =>
    (['control', 'alt', 'shift', 'meta'] as const).filter(one => accelerator[one]).map(one => signs[one])
  return platform === 'darwin'
    ? [...held({ control: '⌃', alt: '⌥', shift: '⇧', meta: '⌘' }), name].join('')
    : [...held({ control: 'Ctrl', alt: 'Alt', shift: 'Shift', meta: 'Super' }), name].join('+')
}
