/** Starts a job's owner for one tick, on a mission that is bound to the job's task. A job never rides along on other work. */
import type { Result } from '../../../types'
import type { Runs } from '../../application/requests/runs'
import { refuse } from '../../base/answers'
import { listOf, recordOf } from '../../base/json/fields'
import { isLeaseCurrent } from '../../memberRuns/lease/leaseHolder'
import { memberLoopFilePath } from '../../memberRuns/loopFiles'
import { LASTING } from '../../members/loops/activeRuns'
import type { RunEvents, Sender } from '../../members/loops/runEvents'
import { AROUND_ENGINE_SECONDS } from '../../members/loops/worker'
import type { StartWork } from '../../members/startWork'
import type { NuvroCli } from '../../productCli/nuvroCli'
import { readProjectJson } from '../../projects/projectJson'
import type { SavedJob } from '../service/day/dayState'
import { ambientJobMembers } from './members'
import { idsOf } from './taskIds'

const WALL_SECONDS = 600
const ONE_TICK = ['--max-ticks', '1', '--max-wall', String(WALL_SECONDS)]

export const OWNER_INACTIVE = 'Job owner is no longer executable'
export const busyLine = (owner: string): string => `${owner} is busy with other work, so this waits its turn`

export type OwnedJob = SavedJob & { owner: string; taskId: string }

export interface LaunchNeeds {
  runs: Pick<Runs, 'memberRuns'>
  startWork: StartWork
  nuvroCli: Pick<NuvroCli, 'launchIn' | 'spawnNuvroCliAsync'>
  streamMemberLoopLines: RunEvents['streamMemberLoopLines']
  /** The page that is shown the run's output. */
  firstPage(): Sender
}

export interface LaunchHooks {
  /** Whether the session that queued the job still listens. */
  isCurrent(): boolean
  /** The person trusts the folder, and there is money left. */
  onAllowed(): unknown
  onPrepared(missionId: string): unknown
  onFinished(): void
}

export type Launch = Result<{ runId?: string }>

export function createJobLauncher(needs: LaunchNeeds) {
  const { runs, startWork, nuvroCli, streamMemberLoopLines, firstPage } = needs
  const { memberRuns } = runs

  /** Whether other work of ours, or a loop of the tool that somebody else started, occupies the owner. */
  async function heldElsewhere(root: string, owner: string) {
    const lease = recordOf(await readProjectJson(root, memberLoopFilePath(root, owner, 'lock')))
    if (memberRuns.find(root, owner, { kinds: ['tick', 'handoff'] })) return 'operate'
    return isLeaseCurrent(lease) ? 'lease' : null
  }

  function loopOf(root: string, { owner, taskId }: OwnedJob) {
    const run = memberRuns.find(root, owner, { kinds: LASTING })
    return run && { isOwn: run.taskId === taskId }
  }

  async function ambientJobOwnerBusy(root: string, job: OwnedJob) {
    const loop = loopOf(root, job)
    return loop ? (loop.isOwn ? null : 'loop') : heldElsewhere(root, job.owner)
  }

  async function ambientJobStart(root: string, job: OwnedJob, hooks: LaunchHooks): Promise<Launch> {
    const { owner } = job
    if (!(await ambientJobMembers(root)).some(({ slug }) => slug === owner))
      return refuse(OWNER_INACTIVE, 'inactive')
    const isHeld = await heldElsewhere(root, owner)
    if (loopOf(root, job)?.isOwn) return { ok: true, code: 'already_running' }
    const run = isHeld ? undefined : memberRuns.take({ kind: 'job', root, slug: owner, taskId: job.taskId })
    if (!run) return refuse(busyLine(owner), 'busy')
    const start = await startWork(run, { page: firstPage() }, () => prepare(root, job, hooks))
    if (!start.ok) return start
    const { runId } = run
    start.child.once('close', () => hooks.onFinished())
    for (const output of ['stdout', 'stderr'] as const)
      streamMemberLoopLines(start.child, output, firstPage(), { runId, slug: owner, projectPath: root })
    return { ok: true, runId }
  }

  async function prepare(root: string, job: OwnedJob, hooks: LaunchHooks) {
    if (!hooks.isCurrent()) return refuse('Listening stopped before launch', 'capture_stopped')
    await hooks.onAllowed()
    const missionId = job.missionId || (await prepareMission(root, job))
    if (!job.missionId) await hooks.onPrepared(missionId)
    const launch = await nuvroCli.launchIn(root, ambientJobRunArgs(job.owner, missionId))
    const isHeld = await heldElsewhere(root, job.owner)
    if (!hooks.isCurrent()) return refuse('Listening stopped before the task could launch', 'capture_stopped')
    if (isHeld) return refuse('Owner started other work before launch', 'busy')
    return { ...launch, longestSeconds: WALL_SECONDS + AROUND_ENGINE_SECONDS }
  }

  async function prepareMission(root: string, job: OwnedJob): Promise<string> {
    const run = await nuvroCli.spawnNuvroCliAsync(ambientJobMissionArgs(root, job), {
      cwd: root,
      timeoutMs: 60_000,
    })
    if (!run.ok) throw new Error(run.error || 'Task-bound mission could not be prepared')
    const { id, owner, task_ids } = recordOf(recordOf(JSON.parse(run.stdout || run.output || '{}')).mission)
    if (!id || owner !== job.owner || !idsOf(...listOf(task_ids)).includes(job.taskId))
      throw new Error('Mission did not bind the ambient task')
    return String(id)
  }

  return { ambientJobOwnerBusy, ambientJobStart }
}

function ambientJobMissionArgs(root: string, { taskId, owner, engine, model }: OwnedJob): string[] {
  const objective = [
    `Work ONLY on existing task ${JSON.stringify(taskId)} as ${owner}.`,
    `Source workspace: ${JSON.stringify(root)}. Run nuvro task show and task ready from this source workspace so durable task truth stays there; implement in the isolated mission worktree. Read the task before working.`,
    'Do not choose other work or create replacement tasks. Respect its scope and approval gates.',
    'Write the actual result and concrete verification/artifact proof to this SAME task using nuvro task ready.',
    'If blocked, record the blocker on this task and stop. Do not accept, finish, auto-accept, or positively review tasks.',
    'A finished mission is not task proof. Stop after this one task handoff.',
  ].join(' ')
  return [
    ...['mission', 'start', objective, '--owner', owner, '--task', taskId, '--runner', engine || 'auto'],
    ...[...ONE_TICK, '--no-verify', '--worktree', '--json'],
    ...(model ? ['--model', model] : []),
  ]
}

/** Never the member's own wake, which would choose other work and accept it itself. */
const ambientJobRunArgs = (owner: string, missionId: string): string[] => [
  ...['member', 'run', owner, '--mission', missionId],
  ...[...ONE_TICK, '--no-drain', '--json'],
]
