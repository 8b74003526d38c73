/** Why a turn ended early. The log gets one of these codes, never free text. */
export const ABORT_SOURCES = [
  /** Pressed Stop, cancelled by voice, or used the stop bar or its key. */
  'user',
  /** The person's next message replaced the running turn. */
  'superseded',
  'new_chat',
  /** The application found the turn stale after a restart. */
  'system',
  'window_closed',
  'app_quit',
] as const

export type AbortSource = (typeof ABORT_SOURCES)[number] | 'unknown'

export const normalizeAbortSource = (value: unknown): AbortSource =>
  ABORT_SOURCES.find(source => source === value) ?? 'unknown'
