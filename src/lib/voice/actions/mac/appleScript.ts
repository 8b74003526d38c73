/** The phrases that the scripts are made of. */
import { escapeAppleScriptString } from '../../../base/text/appleScript'

export type Modifier = 'command' | 'control' | 'option' | 'shift'

/** A string literal that no text can break out of. Callers cut what is too long: a cut path would be another path. */
export const quoted = (text: string): string => `"${escapeAppleScriptString(text, 0)}"`

export const tell = (app: string, ...lines: string[]): string[] => [
  `tell application ${quoted(app)}`,
  ...lines,
  'end tell',
]

export const systemEvents = (...lines: string[]): string[] => tell('System Events', ...lines)

export const FRONT_PROCESS = 'first application process whose frontmost is true'

/** Presses the key that bears the character, or the one with that code. */
export function press(key: string | number, ...modifiers: Modifier[]): string {
  const stroke = typeof key === 'number' ? `key code ${key}` : `keystroke ${quoted(key)}`
  return modifiers.length > 0 ? `${stroke} using ${modifierText(modifiers)}` : stroke
}

export function modifierText(modifiers: readonly Modifier[]): string {
  const held = modifiers.map(modifier => `${modifier} down`).join(', ')
  return modifiers.length > 1 ? `{${held}}` : held
}
