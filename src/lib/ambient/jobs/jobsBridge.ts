/**
 * Heard work becomes a task that one member owns, and its card follows that task. Only the listening session's jobs are
 * handed on; those of every day are read again until they have ended, also while nobody listens, but ever more seldom.
 */
import type { Result } from '../../../types'
import { refuse } from '../../base/answers'
import { DAY_MS, HOUR_MS, isRecent, MINUTE_MS } from '../../base/durations'
import type { QueueFileOperation } from '../../base/files/fileQueue'
import type { NightModeNeeds } from '../service/contract'
import { dayFolder, nightDateKey } from '../service/day/dayFolder'
import { jobsOfSession, type SavedJob } from '../service/day/dayState'
import { briefly } from '../service/failures'
import type { JobsHost, JobsLane } from '../service/jobsLane'
import { type Decision, isListening } from '../service/session'
import { isOpenAmbient } from '../service/settings'
import { spokenText } from '../service/speechText'
import { runHandoffPass, wasHandedOn } from './handoffPass'
import { createJobBook, type FiledJob } from './jobBook'
import type { JobOperations } from './operations'
import { jobOfProposal } from './proposals'
import { ambientJobUpdate, type JobPatch } from './truth'

const REFRESH_MS = 5000
const JOB_TRUTH_POLL_MS = 15_000
const PENDING = ['queued', 'needs_user', 'delegated', 'waiting', 'review', 'unverified']
/** A run's end changes none of these statuses. */
const SETTLED = ['done', 'review', 'failed', 'needs_user', 'archived']
const UNPROVEN = { status: 'unverified', error: 'The member run ended; waiting for durable task proof' }

export interface JobsBridgeNeeds extends Pick<NightModeNeeds, 'nightRoot' | 'classifyAmbientIntent' | 'now'> {
  queueFileOperation: QueueFileOperation
  learning: Pick<NightModeNeeds['learning'], 'register'>
  operations: JobOperations
}

export function createJobsBridge(host: JobsHost, needs: JobsBridgeNeeds): JobsLane {
  const { day, emit } = host
  const { nightRoot, learning, operations, now = Date.now } = needs
  const book = createJobBook(host, nightRoot, needs.queueFileOperation)
  let savedJobs: SavedJob[] = []
  let timer: NodeJS.Timeout | undefined
  let passes: Promise<void> | undefined
  let [isPassWanted, isRefreshing, isClosed] = [false, false, false]

  const isoNow = () => new Date(now()).toISOString()
  const isIdle = () => host.session().state === 'idle'
  /** The settings remain after their session. */
  const isPrivate = () => !isIdle() && host.session().settings.privateMode
  const ownJobs = () => jobsOfSession(day.state, host.session().startedAt)
  const report = (event: string) => (error: unknown) =>
    host.log('night_mode', { event, ok: false, message: briefly(error) })

  function queueDeepJobs(proposals: readonly unknown[], decision?: Decision): SavedJob[] {
    const session = host.session()
    if (
      !isOpenAmbient(session.settings) ||
      (decision?.line && needs.classifyAmbientIntent(decision).captureOnly)
    )
      return []
    const queued: SavedJob[] = []
    for (const proposal of proposals) {
      const job = jobOfProposal(proposal, { state: day.state, session, decision, queuedAt: isoNow() })
      if (!job) continue
      day.state.jobs.push(job)
      queued.push(job)
      const type = job.status === 'needs_user' ? 'night_job_flagged' : 'night_job_queued'
      day.append(session.folder.jobs, { type, ...job })
      offerForReview(job, decision).catch(report('register_error'))
    }
    if (queued.length > 0) void saveAndHandOn()
    return queued
  }

  async function offerForReview(job: SavedJob, decision?: Decision): Promise<void> {
    const { folder, recentLines } = host.session()
    const { outcomeId: id = '', sessionAt, line = '', probability = null, title: label } = job
    const previous_lines = decision?.previous_lines ?? recentLines.slice(-2).map(spokenText)
    const heardAt = decision?.heardAt
    await learning.register(folder.date, {
      id,
      kind: 'job',
      sessionAt,
      heardAt,
      line,
      previous_lines,
      probability,
      label,
    })
  }

  async function approveJob(id: string): Promise<Result> {
    if (isPrivate()) return refuse('Private Ambient does not delegate work.')
    const job = ownJobs().find(other => other.id === id)
    if (!isListening(host.session()) || job?.status !== 'needs_user' || !job.taskId || wasHandedOn(job))
      return refuse('job is not awaiting approval')
    Object.assign(job, { status: 'queued', approvedAt: isoNow() })
    await saveAndHandOn()
    return { ok: Boolean(job.delegatedAt) && (job as SavedJob).status !== 'failed' }
  }

  function saveAndHandOn(): Promise<void> {
    day.save()
    emit()
    return bridgeJobs()
  }

  /** One pass at a time. Settles when a pass that began after this call has ended. */
  function bridgeJobs(): Promise<void> {
    isPassWanted = true
    passes ??= runWantedPasses()
    return passes
  }

  async function runWantedPasses(): Promise<void> {
    do {
      isPassWanted = false
      await runPass().catch(report('job_bridge_error'))
    } while (isPassWanted)
    passes = undefined
  }

  async function runPass(): Promise<void> {
    const session = host.session()
    const { projectPath } = session.settings
    if (projectPath && isOpenAmbient(session.settings))
      await runHandoffPass({ day, book, operations, isoNow, onRunEnd }, session, projectPath)
  }

  async function onRunEnd(filed: FiledJob): Promise<void> {
    const { status } = (await book.latest(filed)) ?? filed.job
    await book.change(filed, endOfRun(status))
    await refreshJobs()
  }

  const endOfRun = (status: string): JobPatch => ({
    runFinishedAt: isoNow(),
    ...(!SETTLED.includes(status) && UNPROVEN),
  })

  /** The run ended with the application that had started it. */
  const isLost = (job: SavedJob) =>
    job.status === 'delegated' && job.delegatedAt && !job.runFinishedAt && !operations.isJobAtWork(job)

  const refreshJobs = ({ minAgeMs = 0 } = {}) => refresh(() => minAgeMs)

  async function refresh(restMs: (job: SavedJob) => number): Promise<void> {
    if (!isPrivate() && !isRefreshing && !isClosed) await readJobs(restMs)
    planNextLook()
  }

  async function readJobs(restMs: (job: SavedJob) => number): Promise<void> {
    isRefreshing = true
    try {
      await loadPersistedJobs()
      const filed = await book.all()
      for (const entry of filed) {
        const isFresh = isRecent(checkedMs(entry.job), restMs(entry.job), now())
        if (needsTruth(entry.job) && !isFresh && !isClosed) await readTruth(entry)
      }
      savedJobs = filed.map(({ job }) => job)
      emit()
      const isWaiting = ({ status, waitingOn }: SavedJob) => status === 'queued' && waitingOn
      if (isListening(host.session()) && ownJobs().some(isWaiting)) void bridgeJobs()
    } catch (error) {
      report('job_bridge_error')(error)
    }
    isRefreshing = false
  }

  async function readTruth({ file, job }: FiledJob): Promise<void> {
    const { taskId, projectPath = '' } = job
    const receipt = await operations.readJobReceipt(projectPath, job).catch(() => undefined)
    // Reading takes long: the run may have ended meanwhile.
    const latest = await book.latest({ file, job })
    if (!latest || latest.taskId !== taskId || latest.projectPath !== projectPath) return
    const patch = {
      ...(isLost(latest) && endOfRun(latest.status)),
      ...(receipt && ambientJobUpdate(latest, receipt)),
    }
    await book.change({ file, job: Object.assign(job, latest) }, { ...patch, checkedAt: isoNow() })
  }

  /** After a restart, today's jobs are shown again. */
  async function loadPersistedJobs(): Promise<void> {
    const today = dayFolder(nightRoot, nightDateKey(now()))
    const isWanted = () => isIdle() && !day.folder
    if (isWanted() && (await book.jobsIn(today.state)).length > 0) await day.load(today, isWanted)
  }

  function pollMs(job: SavedJob): number {
    const isOfThisSession = !isIdle() && job.sessionAt === host.session().startedAt
    return isOfThisSession ? JOB_TRUTH_POLL_MS : restOfEarlierJob(job, now())
  }

  function planNextLook(): void {
    clearTimeout(timer)
    const dueMs = [...savedJobs, ...day.state.jobs]
      .filter(needsTruth)
      .map(job => checkedMs(job) + pollMs(job) - now())
    if (isClosed || (isIdle() && dueMs.length === 0)) return
    const waitMs = isIdle() ? Math.min(Math.max(REFRESH_MS, Math.min(...dueMs)), DAY_MS) : REFRESH_MS
    timer = setTimeout(() => refresh(pollMs), waitMs).unref()
  }

  return {
    queueDeepJobs,
    approveJob,
    refreshJobs,
    savedJobs: () => savedJobs,
    // A new session has no jobs yet, so there is nothing to hand on.
    start: planNextLook,

    stop({ startedAt }) {
      const left = jobsOfSession(day.state, startedAt).filter(
        job => job.status === 'queued' && job.waitingOn === 'owner_busy',
      )
      for (const job of left)
        job.error = `${job.owner} was busy when listening stopped, so it did not start. The task is saved.`
      if (left.length > 0) day.save()
      planNextLook()
    },

    close() {
      isClosed = true
      clearTimeout(timer)
    },
  }
}

const needsTruth = ({ taskId, projectPath, status }: SavedJob): boolean =>
  Boolean(taskId && projectPath) && PENDING.includes(status)

const checkedMs = ({ checkedAt = '' }: SavedJob): number => Date.parse(checkedAt) || 0

/** An earlier job can't be approved any more and may stay pending for ever, while each check starts the tool. */
function restOfEarlierJob(
  { runFinishedAt, delegatedAt, queuedAt, sessionAt }: SavedJob,
  now: number,
): number {
  const lastNews = Date.parse(runFinishedAt ?? delegatedAt ?? queuedAt ?? sessionAt)
  if (isRecent(lastNews, HOUR_MS, now)) return MINUTE_MS
  return isRecent(lastNews, DAY_MS, now) ? HOUR_MS : DAY_MS
}
