/** What a model may ask of the screen. Whether a point lies inside its screenshot is judged later. */
import { demand, messageOf } from '../../base/errors'
import { type Fields, hasText, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import { COMPUTER_OP_ACTIONS as ACTIONS } from '../computerOp'
import { parseKeys } from './keys'

export type Action = (typeof ACTIONS)[number]

const SCROLL_DIRECTIONS = ['up', 'down', 'left', 'right']

const MAX_WAIT_SECONDS = 10
const MAX_TYPE_CHARS = 4000
const MAX_SCROLL_AMOUNT = 50
const DEFAULT_SCROLL_AMOUNT = 3
const MAX_APP_NAME_CHARS = 120

/** Points are whole pixels of the screenshot. */
export type ActionArgs =
  | { action: 'screenshot' | 'cursor_position' }
  | { action: 'click' | 'double_click' | 'right_click' | 'move'; x: number; y: number }
  | { action: 'drag'; x: number; y: number; to_x: number; to_y: number }
  | { action: 'scroll'; direction: string; amount: number; x?: number; y?: number }
  | { action: 'type'; text: string }
  | { action: 'key'; keys: string; key: string; modifiers: string[] }
  | { action: 'open_app'; app: string }
  | { action: 'wait'; seconds: number }

export type Validated =
  { ok: true; action: Action; args: ActionArgs } | { ok: false; action: string | null; error: string }

export function validateArgs(raw: unknown): Validated {
  const named = actionNameOf(raw)
  const action = ACTIONS.find(known => known === named)
  if (!action) return { ok: false, action: named, error: `action must be one of: ${ACTIONS.join(', ')}` }
  try {
    return { ok: true, action, args: readArgs(action, recordOf(raw)) }
  } catch (error) {
    return { ok: false, action, error: messageOf(error) }
  }
}

export const actionNameOf = (raw: unknown): string | null =>
  trimmedTextOf(recordOf(raw).action).toLowerCase() || null

function readArgs(action: Action, raw: Fields): ActionArgs {
  switch (action) {
    case 'screenshot':
    case 'cursor_position':
      return { action }
    case 'drag': {
      const start = readPoint(raw)
      const end = readPoint(raw, 'to_')
      return { action, ...start, to_x: end.x, to_y: end.y }
    }
    case 'scroll': {
      const point = (raw.x ?? raw.y ?? null) !== null && readPoint(raw)
      const direction = trimmedTextOf(raw.direction).toLowerCase()
      demand(SCROLL_DIRECTIONS.includes(direction), 'direction must be up, down, left or right')
      const amount = toInt(raw.amount ?? DEFAULT_SCROLL_AMOUNT)
      demand(
        amount >= 1 && amount <= MAX_SCROLL_AMOUNT,
        `amount must be a whole number from 1 to ${MAX_SCROLL_AMOUNT}`,
      )
      return { action, direction, amount, ...point }
    }
    case 'type': {
      const text = textOf(raw.text)
      demand(text !== '', 'text must be a non-empty string')
      demand(text.length <= MAX_TYPE_CHARS, `text must be at most ${MAX_TYPE_CHARS} characters per call`)
      return { action, text }
    }
    case 'key': {
      const parsed = parseKeys(raw.keys)
      if (!parsed.ok) throw new Error(parsed.error)
      return { action, keys: parsed.combo, key: parsed.key, modifiers: parsed.modifiers }
    }
    case 'open_app': {
      const app = trimmedTextOf(raw.app)
      demand(app !== '' && app.length <= MAX_APP_NAME_CHARS, 'app must be an app name like "Notes"')
      demand(!/^\.|[/\\\0]/.test(app), 'app must be an app name, not a path')
      return { action, app }
    }
    case 'wait': {
      const seconds = toNumber(raw.seconds ?? 1)
      demand(
        seconds > 0 && seconds <= MAX_WAIT_SECONDS,
        `seconds must be more than 0 and at most ${MAX_WAIT_SECONDS}`,
      )
      return { action, seconds }
    }
    default:
      return { action, ...readPoint(raw) }
  }
}

function readPoint(raw: Fields, prefix = '') {
  const [x, y] = [toInt(raw[`${prefix}x`]), toInt(raw[`${prefix}y`])]
  const names = `${prefix}x and ${prefix}y`
  demand(Number.isFinite(x) && Number.isFinite(y), `${names} must be whole numbers in screenshot pixels`)
  demand(x >= 0 && y >= 0, `${names} must not be negative`)
  return { x, y }
}

/** What is no number fails every comparison. */
const toNumber = (value: unknown): number =>
  typeof value === 'number' || hasText(value) ? Number(value) : Number.NaN

/** Adding zero turns a negative zero into zero. */
const toInt = (value: unknown): number => Math.round(toNumber(value)) + 0
