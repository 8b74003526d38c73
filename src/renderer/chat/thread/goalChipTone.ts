import type { CodexThreadGoal } from '../../../types'

export type ChipTone = 'success' | 'warning' | 'accent' | 'neutral'

const NEEDS_SOMEBODY = ['blocked', 'paused', 'budgetLimited', 'usageLimited']

/** The colour in which a chat's goal is told. `active`: its engine works on it just now. */
export function goalChipTone({ status }: Pick<CodexThreadGoal, 'status'>, active: boolean): ChipTone {
  if (status === 'complete') return 'success'
  if (NEEDS_SOMEBODY.includes(status ?? '')) return 'warning'
  return active ? 'accent' : 'neutral'
}
