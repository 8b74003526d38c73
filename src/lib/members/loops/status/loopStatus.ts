/** A member's loop card, from what its workers leave in the project. It only reads; what can't be read counts as absent. */
import { join } from 'node:path'
import type { ProjectMemberLoopStatus, ProjectMemberTuskelEvent } from '../../../../types'
import { type Fields, finiteNumber, firstText, recordOf, textOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { damagedFileNote } from '../../../memberRuns/damagedFiles'
import { isLeaseCurrent } from '../../../memberRuns/lease/leaseHolder'
import { memberLoopFilePath } from '../../../memberRuns/loopFiles'
import { readProjectJson, relativeProjectPath } from '../../../projects/projectJson'
import { taskProjectionPath } from '../../../tasks/projection/taskProjection'
import { readLatestTuskelMemberEvents } from '../../../teamHub/memberFeed'
import { type FinishedTasks, memberDashboardTasks, memberDashboardUpdate } from '../../desk/dashboard'
import { stoppedAt } from '../stopRequest'
import { activeGoalTitleFromGoals, readMemberGoals, resolveMemberOpenExperiment } from './goals'
import { buildMemberLoopNow, inferMemberLoopState, memberLoopBlocker, memberWakeNextCommand } from './rules'
import { readLatestWakeReceipt } from './wakeReceipt'

type EventsByMember = Map<string, ProjectMemberTuskelEvent>

export interface LoopStatusNeeds {
  /** A loop of the member has its process in this application. */
  isInFlight: (root: string, slug: string) => boolean
  now?: () => number
}

export function createLoopStatus({ isInFlight, now = Date.now }: LoopStatusNeeds) {
  /** For a whole team, `events` and `finished` are read once and passed in. */
  return async function projectMemberLoopStatus(
    root: string,
    slug: string,
    events?: EventsByMember,
    finished?: FinishedTasks,
  ): Promise<ProjectMemberLoopStatus> {
    const read = (kind: 'latest' | 'lock') =>
      readProjectJson(root, memberLoopFilePath(root, slug, kind)).then(recordOf)
    const isStopped = stoppedAt(root, slug) !== undefined
    const [latest, lease, goals, damage] = await Promise.all([
      read('latest'),
      read('lock'),
      readMemberGoals(root, slug),
      damagedFileNote(root, slug),
    ])
    const wake = await readLatestWakeReceipt(root, latest, slug)

    const isActive = isInFlight(root, slug) || isLeaseCurrent(lease, now())
    const openExperiment = resolveMemberOpenExperiment(goals, wake)
    const facts = { latest, wake, openExperiment, isActive, isStopped, damage }
    const state = inferMemberLoopState(facts)
    const lastWakeAt = lastWakeOf(latest, wake)
    const receiptPath = firstTextOrNull(latest.receipt_path, wake.receipt_path)
    const leaseStates = {
      running: isActive,
      stale: (finiteNumber(lease.expires_at_ms) ?? 0) > 0,
      stopped: isStopped,
      skipped: latest.status === 'skipped',
    }
    return {
      state,
      now: buildMemberLoopNow(state, facts),
      goal: firstTextOrNull(recordOf(wake.active_goal).title, activeGoalTitleFromGoals(goals)),
      proof: proofOf(latest, relativeProjectPath(root, receiptPath ?? '')),
      blocker: memberLoopBlocker(facts),
      reflection: null,
      nextRunImprovement: null,
      selfImprovementProof: null,
      lastWakeAt,
      nextWakeAt: isActive ? nextWakeOf(lastWakeAt, latest) : null,
      leaseStatus: firstThatHolds(leaseStates) ?? 'idle',
      running: isActive,
      receiptPath,
      ...(await feedEventOf(root, slug, latest, events)),
      wakeDecision: firstTextOrNull(wake.decision),
      wakeReason: firstTextOrNull(wake.reason),
      wakeNextCommand: memberWakeNextCommand(facts),
      wakeReceiptPath: firstTextOrNull(wake.receipt_path),
      merge: mergeFactsOf(latest, wake),
      lastWorkUpdate: await lastWorkOf(root, slug, finished),
      safeStop: `nuvro member loop ${slug} --stop --json`,
      startCommand: `nuvro member loop ${slug} --minutes 10 --interval 60 --json`,
      statusCommand: `nuvro member loop ${slug} --status --json`,
    }
  }
}

/** Compared as instants, answered as written. */
function lastWakeOf(latest: Fields, wake: Fields): string | null {
  const times = [latest.finishedAt, latest.finished_at, wake.finishedAt, wake.finished_at, wake.created_at]
    .map(textOf)
    .filter(time => !Number.isNaN(Date.parse(time)))
  return times.sort((one, other) => Date.parse(other) - Date.parse(one))[0] ?? null
}

function nextWakeOf(lastWakeAt: string | null, latest: Fields): string | null {
  const intervalMs = finiteNumber(latest.interval_ms) ?? 0
  // Null too for a time beyond the calendar.
  return lastWakeAt && intervalMs > 0 ? new Date(Date.parse(lastWakeAt) + intervalMs).toJSON() : null
}

function proofOf(latest: Fields, receiptLabel: string): string | null {
  if (!receiptLabel) return null
  const decisions = Object.entries(recordOf(latest.decisions)).map(([name, count]) => `${name} x${count}`)
  return `${textOf(latest.status) || 'latest'}: ${decisions.join(', ') || receiptLabel}`
}

async function feedEventOf(root: string, slug: string, latest: Fields, events?: EventsByMember) {
  const feed = join(root, '.nuvro/state/tuskel-feed.jsonl')
  const tuskelEvent = isRecord(latest.tuskel_event)
    ? (latest.tuskel_event as unknown as ProjectMemberTuskelEvent)
    : ((events ?? (await readLatestTuskelMemberEvents(feed))).get(slug) ?? null)
  return {
    tuskelEvent,
    tuskelFeedPath: firstTextOrNull(latest.tuskel_feed_path, tuskelEvent?.feed_path, tuskelEvent && feed),
  }
}

/** Whether that work can be merged is for the window to work out. */
function mergeFactsOf(latest: Fields, wake: Fields): ProjectMemberLoopStatus['merge'] {
  const { branch, inspection } = recordOf(latest.execution_worktree)
  const { head, commits_ahead } = recordOf(inspection)
  return {
    branch: firstTextOrNull(branch),
    headSha: firstTextOrNull(head, latest.progress_head),
    commitsAhead: Number.isInteger(commits_ahead) ? Number(commits_ahead) : null,
    prUrl: firstTextOrNull(firstText(latest, ['pr_url', 'prUrl', 'review_url']), wake.pr_url),
    prState: firstTextOrNull(firstText(latest, ['pr_state', 'prState']), wake.pr_state),
  }
}

async function lastWorkOf(root: string, slug: string, finished?: FinishedTasks) {
  const readFinished = async () =>
    memberDashboardTasks(recordOf(await readProjectJson(root, taskProjectionPath(root))).tasks)
  const task = (finished ?? (await readFinished())).get(slug)
  const receipt = textOf(recordOf(task?.review).receipt_path)
  return memberDashboardUpdate(task, receipt ? await readProjectJson(root, receipt) : null)
}

const firstTextOrNull = (...values: unknown[]): string | null => values.map(textOf).find(Boolean) ?? null

const firstThatHolds = <Name extends string>(cases: Record<Name, boolean>) =>
  (Object.keys(cases) as Name[]).find(name => cases[name])
