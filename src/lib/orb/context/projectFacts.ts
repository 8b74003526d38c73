/** Sorts what was read of a project into the groups that greetings and moves refer to. */

import { DAY_MS, HOUR_MS } from '../../base/durations'
import { type Fields, hasText, listOf, recordOf, textOf, timestampOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { localDayKey } from '../../base/text/localDay'
import { isStoppedByPerson } from '../../tasks/stoppedByPerson'
import { cleanTitle, dedupeByTitle } from './titles'

/** Written by others: any field may be missing or of another type. */
export interface ProjectReading {
  nowMd?: string
  tasks?: unknown
  threads?: unknown
  memberLoops?: unknown
  now?: number | string
}

export type OrbTask = ReturnType<typeof normalizeTasks>[number]
export type ProjectFacts = ReturnType<typeof projectFacts>

const STALLED_TASK_WINDOW_MS = DAY_MS
const WARM_THREAD_WINDOW_MS = 48 * HOUR_MS
const BACKLOG_STATUSES = ['open', 'backlog', 'inbox', 'planned', 'plan', 'todo', 'ready']
const DECIDED = ['accept', 'accepted', 'done', 'complete', 'completed', 'revise', 'rejected']

export function projectFacts({ nowMd, memberLoops, now: moment = Date.now(), ...read }: ProjectReading) {
  const now = timestampOf(moment)
  const tasks = normalizeTasks(read.tasks).sort(newestFirst)
  const withStatus = (...statuses: string[]) => tasks.filter(({ status }) => statuses.includes(status))
  const [review, doing] = [withStatus('review'), withStatus('claimed', 'doing')]
  const threads = normalizeThreads(read.threads)
  const today = (now > 0 && localDayKey(now)) || undefined
  return {
    threads,
    warm: dedupeByTitle(
      threads.filter(({ updatedAt }) => updatedAt && now - updatedAt < WARM_THREAD_WINDOW_MS),
    ),
    review,
    certified: review.filter(isCertifiedReviewWaiting),
    doing,
    /** Oldest first, unlike the others. */
    stale: doing.filter(task => isStalledInProgress(task, now)).reverse(),
    failed: withStatus('failed'),
    blocked: withStatus('blocked', 'stalled'),
    backlog: withStatus(...BACKLOG_STATUSES),
    loopCount: listOf(memberLoops).filter(loop => recordOf(loop).member).length,
    today,
    hasNow: hasText(nowMd),
    hasJournalToday: today !== undefined && textOf(nowMd).includes(today),
  }
}

const normalizeTasks = (tasks: unknown) =>
  listOf(tasks)
    .filter(isRecord)
    .filter(task => !isStoppedByPerson(task))
    .map(task => {
      const metadata = recordOf(task.metadata)
      return {
        id: String(task.display_id || task.id || ''),
        title: cleanTitle(task.title),
        status: normalizeStatus(task.status),
        lane: cleanTitle(
          task.lane || task.task_lane || metadata.lane || task.tag || task.status || 'backlog',
          24,
        ),
        updatedAt: timestampOf(task.updated_at || task.updatedAt),
        metadata,
        review: recordOf(task.review),
      }
    })
    .filter(({ title }) => title)

const normalizeThreads = (threads: unknown) =>
  listOf(threads)
    .filter(isRecord)
    .filter(thread => !thread.archivedAt && !isDovuvuruBgThread(thread))
    .map(({ id, title, updatedAt }) => ({
      id: String(id ?? ''),
      title: cleanTitle(title || 'Untitled'),
      updatedAt: Number(updatedAt) || 0,
    }))
    .sort(newestFirst)

/** Such a thread only proves that a turn ran: nobody can continue it. */
const isDovuvuruBgThread = ({ id }: Fields) => textOf(id).includes('_dovuvuru_bg_')

const isStalledInProgress = ({ updatedAt }: OrbTask, now: number) =>
  updatedAt !== 0 && now - updatedAt >= STALLED_TASK_WINDOW_MS

const isAgentCertifiedReview = ({ metadata, review }: OrbTask) =>
  [metadata, review].some(({ agent_certified }) => agent_certified === true || agent_certified === 'true') ||
  recordOf(review.handoff).native_goal_status === 'agent_certified' ||
  Number(review.agent_review_pass_count ?? metadata.agent_review_pass_count) >= 2

function isCertifiedReviewWaiting(task: OrbTask): boolean {
  const approval = task.review.approval_status || task.metadata.approval_status || task.metadata.review_status
  return isAgentCertifiedReview(task) && !DECIDED.includes(normalizeStatus(approval))
}

const normalizeStatus = (status: unknown) => textOf(status).toLowerCase().replaceAll('_', '-').trim()

const newestFirst = (one: { updatedAt: number }, other: { updatedAt: number }) =>
  other.updatedAt - one.updatedAt
