import { pluralize } from '../../../lib/base/text/pluralize'
import type { Message, TaskProjectionTask } from '../../../types'
import { millisecondsOf } from '../millisecondsOf'

const AWAY_FROM_MS = 21_600_000
const AT_MOST_EVERY_MS = 72_000_000

export interface Visits {
  /** 0 stands for never. */
  lastSeenAt: number
  lastSummaryAt: number
  now: number
}

export const isReviewDue = ({ lastSeenAt, lastSummaryAt, now }: Visits): boolean =>
  lastSeenAt > 0 && now - lastSeenAt >= AWAY_FROM_MS && now - lastSummaryAt >= AT_MOST_EVERY_MS

/** What the team has finished since the person last looked. */
export function buildAwayReviewMessage(
  tasks: readonly Pick<TaskProjectionTask, 'status' | 'updated_at' | 'done_at' | 'claimed_by'>[],
  visits: Visits,
): Message | undefined {
  if (!isReviewDue(visits)) return undefined
  const finished = tasks.filter(
    ({ status, updated_at, done_at }) =>
      (status === 'review' || status === 'done') &&
      [updated_at, done_at].some(time => (millisecondsOf(time) ?? 0) > visits.lastSeenAt),
  )
  if (finished.length === 0) return undefined

  const owners = finished.flatMap(({ claimed_by }) => claimed_by?.trim() || [])
  const countOf = (name: string) => owners.filter(owner => owner === name).length
  const names = [...new Set(owners)].sort((one, other) => countOf(other) - countOf(one))
  const who = names.length > 0 ? `: ${new Intl.ListFormat('en').format(names)}` : ''
  const summary = `While you were away, your team finished ${pluralize(finished.length, 'thing')}${who}.`
  const message = { id: `m_away_review_${visits.now}`, role: 'assistant', createdAt: visits.now } as const
  const waiting = tasks.filter(({ status }) => status === 'review').length
  if (waiting === 0) return { ...message, text: summary }
  return {
    ...message,
    text: `${summary}\n\n${waiting} ${waiting === 1 ? 'is' : 'are'} waiting for your yes.`,
    serverOptions: [
      {
        id: 'away-review',
        label: 'Show what needs my yes',
        message: 'Show me the finished work that is waiting for my yes, one short line each.',
      },
    ],
  }
}
