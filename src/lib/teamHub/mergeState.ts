/** How far the work in a member's own worktree is from being merged, as views show it. */
import { trimmedTextOf } from '../base/json/fields'
import type { MemberMergeInput } from './model/types'

export type MemberMergeStatus = 'none' | 'needs_merge' | 'merged' | 'closed'

export interface MemberMergeState {
  state: MemberMergeStatus
  branch: string | null
  headSha: string | null
  prUrl: string | null
}

export const memberMergeState = (facts?: MemberMergeInput | null): MemberMergeState => ({
  state: statusOf(facts ?? {}),
  branch: trimmedTextOf(facts?.branch) || null,
  headSha: trimmedTextOf(facts?.headSha) || null,
  prUrl: trimmedTextOf(facts?.prUrl) || null,
})

export const memberMergeLabel = ({ state, prUrl }: MemberMergeState): string =>
  ({ none: '', needs_merge: prUrl ? 'Open PR' : 'Needs merge', merged: 'Merged', closed: 'Closed' })[state]

function statusOf({ prState, prUrl, commitsAhead }: MemberMergeInput): MemberMergeStatus {
  const state = trimmedTextOf(prState).toLowerCase()
  if (state === 'merged') return 'merged'
  if (state === 'closed' || state === 'abandoned') return 'closed'
  const isAhead = Number.isInteger(commitsAhead) && Number(commitsAhead) > 0
  return isAhead || trimmedTextOf(prUrl) ? 'needs_merge' : 'none'
}
