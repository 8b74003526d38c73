/** One thinking turn at a time, and the line that reports it. */
import { cutText } from '../../base/text/plainText'
import type { OrbTurn } from './orbTurn'

export type OrbThinking =
  | { kind: 'idle' }
  | { kind: 'thinking'; attempt: number; message: string }
  | { kind: 'error'; message: string; detail: string }

export type OrbThinkingEvent =
  | { type: 'reset' }
  | { type: 'start'; attempt: number; message: string }
  | { type: 'finish'; attempt: number }
  | { type: 'fail'; attempt: number; detail: string }
  | { type: 'unavailable'; detail: string }

const LONGEST_LINE = 220

/** The answer to an older attempt is ignored. */
export function orbThinkingReducer(state: OrbThinking, event: OrbThinkingEvent): OrbThinking {
  if (event.type === 'reset') return { kind: 'idle' }
  if (event.type === 'unavailable')
    return { kind: 'error', message: state.kind === 'idle' ? '' : state.message, detail: event.detail }
  if (event.type === 'start')
    return state.kind === 'thinking'
      ? state
      : { kind: 'thinking', attempt: event.attempt, message: event.message }
  if (state.kind !== 'thinking' || state.attempt !== event.attempt) return state
  return event.type === 'finish'
    ? { kind: 'idle' }
    : { kind: 'error', message: state.message, detail: event.detail }
}

export function orbStatusLine(thinking: OrbThinking, turn: OrbTurn | undefined): string {
  if (thinking.kind === 'thinking') return 'Thinking…'
  if (thinking.kind === 'error') return thinking.detail || 'The Orb could not think just now.'
  if (!turn) return 'Say what you want to move forward.'
  return turn.text.length > LONGEST_LINE ? `${cutText(turn.text, LONGEST_LINE - 3).trimEnd()}…` : turn.text
}
