/** What happenings other than a run's own progress mean for a member's work card and for its message in the desk. */
import type { MemberLoopEvent, MemberWorkCard } from '../../../types'
import { recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import { isInFlight, memberLoopLineNeedsYou, memberWorkCardStatusLabel } from './labels'
import type { MemberWorkCardEvent } from './workCard'

export interface WorkCardDecision {
  /** False leaves the card and the message alone. */
  apply: boolean
  /** Null keeps the card as it is. */
  cardEvent: MemberWorkCardEvent | null
  statusLabel: string
  pending: boolean
  final: boolean
}

/** With the line for the message. */
export type SpokenDecision = WorkCardDecision & { text: string }

type LoopEvent = Partial<MemberLoopEvent> & { ok?: boolean; error?: string }

const NOT_APPLIED: WorkCardDecision = {
  apply: false,
  cardEvent: null,
  statusLabel: '',
  pending: false,
  final: false,
}

/** A loop's output is no progress of a run: only its real turns reach the card. */
export function memberLoopWorkCardDecision(
  event: LoopEvent | null | undefined,
  card?: MemberWorkCard | null,
): WorkCardDecision {
  const { type, slug, ok, error, code, signal } = event ?? {}
  const line = trimmedTextOf(event?.line)
  if (type === 'started')
    return isInFlight(card)
      ? goesOn(memberWorkCardStatusLabel(card?.status), null)
      : goesOn('Waking', { type, slug })
  if (type === 'exit' && ok !== false && !error && !code && !signal)
    return ends('Done', { type, slug, ok: true, result: line || 'Finished this wake loop.' })
  if (type === 'exit' || type === 'error')
    return ends('Stopped', { type: 'error', slug, error: line || 'Wake loop stopped.' })
  return (type === 'stdout' || type === 'stderr') && memberLoopLineNeedsYou(line)
    ? waits(slug, line)
    : NOT_APPLIED
}

export function memberOperateWaitCardDecision(result: unknown): SpokenDecision {
  if (!memberOperateNeedsYou(result)) return { ...NOT_APPLIED, text: '' }
  const { member, reason } = recordOf(result)
  const why = readableMemberOperateReason(memberOperateWakeWaitReason(result) || reason)
  const text = `needs you: ${why || 'human input required'}`
  return { ...waits(textOf(member) || undefined, text), text }
}

export function memberOperateNeedsYou(result: unknown): boolean {
  const { status, needs_user, reason } = recordOf(result)
  return status === 'needs_user' || status === 'paused' || needs_user === true || reason === 'wake_said_wait'
}

export function memberOperateWakeWaitReason(result: unknown): string {
  const { wake, reason } = recordOf(result)
  const { decision, reason: wakeReason } = recordOf(wake)
  return decision === 'wait' ? trimmedTextOf(wakeReason || reason) : ''
}

export const readableMemberOperateReason = (code: unknown): string =>
  code === 'open_experiment_proposed' ? 'experiment review' : textOf(code).replaceAll('_', ' ').trim()

export const memberSleepWorkCardDecision = (act?: {
  slug?: string
  kind?: 'sleep' | 'always_on_off'
}): SpokenDecision =>
  closedByPerson(act?.slug, act?.kind === 'always_on_off' ? 'Stopped' : 'Asleep', 'stopped')

export const memberReviewWorkCardDecision = (act?: {
  slug?: string
  kind?: 'accept' | 'discard'
}): SpokenDecision => closedByPerson(act?.slug, act?.kind === 'discard' ? 'Passed' : 'Accepted', 'done')

function closedByPerson(slug: string | undefined, statusLabel: string, status: string): SpokenDecision {
  const text = `${statusLabel}.`
  const outcome = { status, label: statusLabel }
  return { ...ends(statusLabel, { type: 'exit', slug, ok: true, result: text, outcome }), text }
}

const goesOn = (statusLabel: string, cardEvent: MemberWorkCardEvent | null): WorkCardDecision => ({
  apply: true,
  cardEvent,
  statusLabel,
  pending: true,
  final: false,
})

const ends = (statusLabel: string, cardEvent: MemberWorkCardEvent): WorkCardDecision => ({
  apply: true,
  cardEvent,
  statusLabel,
  pending: false,
  final: true,
})

const waits = (slug: string | undefined, text: string) =>
  goesOn('Waiting', { type: 'progress', slug, progress: { kind: 'waiting', text } })
