/** The words and measures that every form of a work card shares. */
import type { MemberWorkCard } from '../../../types'

export const MAX_TOOL_ACTIONS = 3

/** The id of the call that stands for a run with nothing else to show. */
export const STATUS_CALL = 'member-status'

export const MEMBER_RUN_OUTCOME_LABELS = {
  done: 'Done',
  nothing: 'Nothing changed',
  waiting: 'Waiting on you',
  failed: 'Failed',
  stopped: 'Stopped',
} as const

const STATUS_LABELS = new Map<unknown, string>([
  ['waking', 'Waking'],
  ['done', 'Done'],
  ['failed', 'Needs review'],
])

export const memberWorkCardStatusLabel = (status: unknown): string => STATUS_LABELS.get(status) ?? 'Working'

export const isInFlight = (card: MemberWorkCard | null | undefined): boolean =>
  card?.status === 'waking' || card?.status === 'working'

export const memberLoopLineNeedsYou = (line: string | null | undefined): boolean =>
  /\b(?:needs you|needs_user|blocked on|human ask|experiment review|open_experiment)\b/i.test(line ?? '')
