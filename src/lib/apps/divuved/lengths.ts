/** The possible sessions, the same as in the command-line tool and on the phone. */
import type { Divuved99Kind } from '../../../types'

export interface SessionPlan {
  kind: Divuved99Kind
  minutes: number
}

export const KINDS = ['focus', 'meditate'] as const

export const LENGTHS = {
  focus: [
    { minutes: 25, label: 'Sprint' },
    { minutes: 50, label: 'Deep' },
    { minutes: 90, label: 'Monk' },
  ],
  meditate: [
    { minutes: 10, label: 'Reset' },
    { minutes: 20, label: 'Settle' },
    { minutes: 30, label: 'Deep' },
  ],
} as const

export const allowedLength = (kind: unknown, minutes: unknown): boolean =>
  (kind === 'focus' || kind === 'meditate') && LENGTHS[kind].some(length => length.minutes === minutes)
