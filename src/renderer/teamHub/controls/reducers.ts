/** Presses can overlap. Each is an attempt with a number, which changes nothing once it isn't pending. */
import { withMember } from '../../../lib/base/records'
import type { TeamHubSimRow } from '../../../lib/teamHub/model'

export type TeamAction = 'wake' | 'sleep' | 'operate'

export interface TeamBatchState {
  kind: 'idle' | 'working' | 'done' | 'failed'
  action?: TeamAction
  notice: string
  pending: readonly number[]
}

export type TeamBatchEvent =
  | { type: 'begin'; attempt: number; action: TeamAction }
  | { type: 'notice'; attempt?: number; notice: string }
  | { type: 'finish'; attempt: number; failed: boolean }

/** The team has a single line, so a new attempt replaces all earlier ones. */
export function teamBatchActionReducer(state: TeamBatchState, event: TeamBatchEvent): TeamBatchState {
  if (event.type === 'begin')
    return { ...state, kind: 'working', action: event.action, pending: [event.attempt] }
  if (event.attempt !== undefined && !state.pending.includes(event.attempt)) return state
  if (event.type === 'notice') return { ...state, notice: event.notice }
  return { kind: event.failed ? 'failed' : 'done', notice: state.notice, pending: [] }
}

export interface MemberReviewState {
  kind: 'ready' | 'working'
  actorId?: string
  /** Answered reviews that the model still shows. */
  cleared: ReadonlySet<string>
  pending: readonly number[]
}

export type MemberReviewEvent =
  | { type: 'begin' | 'answered' | 'finish'; attempt: number; actorId: string }
  | { type: 'prune'; rows: readonly Pick<TeamHubSimRow, 'actorId' | 'needsReview'>[] }

export function memberReviewReducer(state: MemberReviewState, event: MemberReviewEvent): MemberReviewState {
  if (event.type === 'prune') {
    const kept = [...state.cleared].filter(id =>
      event.rows.some(row => row.actorId === id && row.needsReview),
    )
    return kept.length === state.cleared.size ? state : { ...state, cleared: new Set(kept) }
  }
  const { type, attempt, actorId } = event
  if (type === 'begin') return { ...state, kind: 'working', actorId, pending: [...state.pending, attempt] }
  if (!state.pending.includes(attempt)) return state
  if (type === 'answered') return { ...state, cleared: withMember(state.cleared, actorId) }
  return { kind: 'ready', cleared: state.cleared, pending: state.pending.filter(other => other !== attempt) }
}
