/** Key combinations as a model writes them, in the one spelling that the helper knows. */

export type ParsedKeys =
  { ok: true; key: string; modifiers: string[]; combo: string } | { ok: false; error: string }

const MAX_COMBO_CHARS = 64

const KEY_NAMES = new Set([
  ..."abcdefghijklmnopqrstuvwxyz0123456789=-][';\\,/.`",
  ...'return tab space delete escape home end pageup pagedown forwarddelete left right up down'.split(' '),
  ...Array.from({ length: 12 }, (_, at) => `f${at + 1}`),
])

const KEY_ALIASES = new Map(
  Object.entries({
    enter: 'return',
    esc: 'escape',
    backspace: 'delete',
    del: 'delete',
    page_up: 'pageup',
    page_down: 'pagedown',
    plus: '=',
    minus: '-',
    comma: ',',
    period: '.',
    slash: '/',
    semicolon: ';',
  }),
)

const MODIFIERS = new Map(
  Object.entries({
    cmd: ['cmd', 'command', 'meta', 'super'],
    shift: ['shift'],
    alt: ['alt', 'option', 'opt'],
    ctrl: ['ctrl', 'control'],
    fn: ['fn'],
  }).flatMap(([modifier, aliases]) => aliases.map(alias => [alias, modifier] as const)),
)

export function parseKeys(raw: unknown): ParsedKeys {
  if (typeof raw !== 'string') return fail('keys must be a string like "cmd+shift+t"')
  const text = raw.trim().toLowerCase()
  if (!text || text.length > MAX_COMBO_CHARS)
    return fail('keys must be a short combo like "cmd+s" or "return"')

  const parts =
    text === '+'
      ? [text]
      : text
          .replace(/\+\+$/, '+plus')
          .split('+')
          .map(part => part.trim())
  if (parts.includes('')) return fail(`keys has an empty part: ${raw}`)

  const last = parts.pop()!
  const key = KEY_ALIASES.get(last) ?? last.replace(/^arrow/, '')
  if (!KEY_NAMES.has(key)) return fail(`unknown key: ${last}`)

  const unknown = parts.find(part => !MODIFIERS.has(part))
  if (unknown) return fail(`unknown modifier: ${unknown}`)
  const modifiers = [...new Set(parts.map(part => MODIFIERS.get(part)!))]
  return { ok: true, key, modifiers, combo: [...modifiers, key].join('+') }
}

const fail = (error: string): ParsedKeys => ({ ok: false, error })
