/** One pass over a session's waiting jobs: each gets a task and an owner, and goes as far towards its run as it may. */
import { answerOrRefuse } from '../../base/answers'
import { jobsOfSession, type SavedJob } from '../service/day/dayState'
import type { JobsHost } from '../service/jobsLane'
import { isListening, type Session } from '../service/session'
import type { FiledJob, JobBook } from './jobBook'
import { busyLine, type Launch, OWNER_INACTIVE, type OwnedJob } from './launch'
import type { JobMember } from './members'
import type { JobOperations } from './operations'
import { memberApprovalNeeded, routeAmbientJob } from './routing'
import { idsOf } from './taskIds'
import type { JobPatch } from './truth'

const WAITING_ON: Record<string, SavedJob['waitingOn']> = {
  busy: 'owner_busy',
  inactive: 'owner_inactive',
  capture_stopped: 'capture_stopped',
  // The job begins on the next day, or when the person raises the limit.
  budget_exceeded: 'owner_inactive',
  accounting_locked: 'owner_busy',
}

export interface PassNeeds {
  day: JobsHost['day']
  book: JobBook
  operations: JobOperations
  isoNow(): string
  onRunEnd(filed: FiledJob): void
}

export const wasHandedOn = (job: SavedJob): boolean => Boolean(job.claimedAt || job.delegatedAt)

export async function runHandoffPass(needs: PassNeeds, session: Session, root: string): Promise<void> {
  const { day, book, operations, isoNow } = needs
  const [file, { state }] = [session.folder.state, day]
  const isCurrent = () => isListening(session)
  const jobs = () => jobsOfSession(state, session.startedAt)
  const change = (job: SavedJob, patch: JobPatch) => book.change({ file, job }, patch)
  const fail = (job: SavedJob, error: string) => change(job, { status: 'failed', error })
  const isWaiting = ({ status }: SavedJob) => status === 'queued' || status === 'needs_user'

  async function waitOn(job: SavedJob, waitingOn: SavedJob['waitingOn'], error: string): Promise<void> {
    if (job.waitingOn !== waitingOn || job.error !== error) await change(job, { waitingOn, error })
  }

  /** Creates the task even without an owner, so that the request isn't lost. */
  async function createTask(job: SavedJob, member: JobMember | undefined): Promise<void> {
    const { slug: owner = null, agent: engine = null, model = null, effort = null } = member ?? {}
    const status = memberApprovalNeeded(member, job) ? 'needs_user' : job.status
    const routed = { owner, engine, model, effort, projectPath: root, status }
    const created = await answerOrRefuse(() => operations.createJobTask(root, { ...job, ...routed }))
    const [taskId] = idsOf(created.ok ? created.task_id : null)
    const error = !taskId ? created.error || 'Task creation failed' : !owner && 'No team member is available'
    await change(job, { ...routed, taskId, ...(error && { status: 'failed', error }) })
  }

  async function handOn(job: OwnedJob, member: JobMember | undefined): Promise<void> {
    if (!member) return waitOn(job, 'owner_inactive', OWNER_INACTIVE)
    if (job.status === 'queued' && !job.approvedAt && memberApprovalNeeded(member, job))
      return change(job, { status: 'needs_user' })
    const mayGoOn = () => job.status === 'queued' && isCurrent()
    if (!mayGoOn() || job.delegatedAt) return
    if (!job.claimedAt && jobs().filter(wasHandedOn).length >= session.settings.delegateCap) return
    const isBusy = await operations.jobOwnerBusy(root, job).catch(() => true)
    if (!mayGoOn()) return
    if (isBusy) return waitOn(job, 'owner_busy', busyLine(job.owner))

    if (!job.claimedAt) {
      // Saved first, as the job counts against the cap from now on.
      await change(job, { claimedAt: isoNow() })
      const { ok, error } = await answerOrRefuse(() => operations.delegateJobTask(root, job))
      if (!ok)
        return change(job, { claimedAt: undefined, status: 'failed', error: error || 'Delegation failed' })
    }
    if (mayGoOn()) await launch(job)
  }

  async function launch(job: OwnedJob): Promise<void> {
    const { ok, code, error }: Launch = await answerOrRefuse(() =>
      operations.startJobMember(root, job, {
        isCurrent,
        // Tells after a restart that a launch was tried.
        onAllowed: () => change(job, { delegatedAt: isoNow() }),
        onPrepared: missionId => change(job, { missionId }),
        onFinished: () => needs.onRunEnd({ file, job }),
      }),
    )
    const waitingOn = WAITING_ON[code ?? '']
    if (waitingOn) {
      if (job.delegatedAt) await change(job, { delegatedAt: undefined })
      return waitOn(job, waitingOn, error || busyLine(job.owner))
    }
    if (!ok) return fail(job, error || 'Member did not start')
    return change(job, {
      delegatedAt: job.delegatedAt ?? isoNow(),
      status: job.runFinishedAt ? 'unverified' : 'delegated',
      waitingOn: undefined,
      error: null,
    })
  }

  const members = await operations.listJobMembers(root)
  for (const job of jobs().filter(isWaiting)) {
    if (!isCurrent()) return
    if (!job.taskId) await createTask(job, routeAmbientJob(members, job))
    const owner = members.find(({ slug }) => slug === job.owner)
    if (isWaiting(job) && isOwned(job)) await handOn(job, owner)
  }
}

const isOwned = (job: SavedJob): job is OwnedJob => Boolean(job.owner && job.taskId)
