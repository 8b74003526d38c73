/** Starts a job's owner for one tick, on a mission that is bound to the job's task. A job never rides along on other work. */
import type { Result } from '../../../types'
import type { Runs } from '../../application/requests/runs'
import { refuse } from '../../base/answers'
import { messageOf } from '../../base/errors'
import { listOf, recordOf } from '../../base/json/fields'
import { isLeaseCurrent } from '../../memberRuns/lease/leaseHolder'
import { memberLoopFilePath } from '../../memberRuns/loopFiles'
import { countStart } from '../../memberRuns/spend/countedStart'
import { LASTING, type MemberRun } from '../../members/loops/activeRuns'
import type { RunEvents, Sender } from '../../members/loops/runEvents'
import { AROUND_ENGINE_SECONDS, spawnMemberWorker, toolLaunch } from '../../members/loops/worker'
import type { NuvroCli } from '../../productCli/nuvroCli'
import { rmSync } from '../../projects/ownFiles'
import { readProjectJson } from '../../projects/projectJson'
import { type FolderTrust, TEAM_NOT_TRUSTED } from '../../security/folderTrust/folderTrust'
import type { SavedJob } from '../service/day/dayState'
import { ambientJobMembers } from './members'
import { idsOf } from './taskIds'

const NEVER_STARTED = 'spawn_error'
const WALL_SECONDS = 600
const ONE_TICK = ['--max-ticks', '1', '--max-wall', String(WALL_SECONDS)]

export const OWNER_INACTIVE = 'Job owner is no longer executable'
export const busyLine = (owner: string): string => `${owner} is busy with other work, so this waits its turn`

export type OwnedJob = SavedJob & { owner: string; taskId: string }

export interface LaunchNeeds {
  runs: Pick<Runs, 'memberRuns'>
  nuvroCli: Pick<NuvroCli, 'nuvroCliBin' | 'nuvroCliLaunchAsync' | 'agentPathEnv' | 'spawnNuvroCliAsync'>
  streamMemberLoopLines: RunEvents['streamMemberLoopLines']
  /** Nobody has started heard work by hand. */
  mayTeamWork: FolderTrust['mayTeamWork']
  /** The page that is shown the run's output. */
  firstPage(): Sender
}

export interface LaunchHooks {
  /** Whether the session that queued the job still listens. */
  isCurrent(): boolean
  onPrepared(missionId: string): unknown
  onFinished(end: { code: number | null; signal: string | null }): void
}

/** A refusal with a code can be tried again later. */
export type Launch = Result & {
  code?: 'inactive' | 'busy' | 'capture_stopped' | 'already_running'
  runId?: string
}

export function createJobLauncher(needs: LaunchNeeds) {
  const { nuvroCli, streamMemberLoopLines, firstPage } = needs
  const { memberRuns } = needs.runs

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
      return later('inactive', OWNER_INACTIVE)
    if (!(await needs.mayTeamWork(root))) return refuse(TEAM_NOT_TRUSTED)
    const isHeld = await heldElsewhere(root, owner)
    if (loopOf(root, job)?.isOwn) return { ok: true, code: 'already_running' }
    const run = isHeld ? undefined : memberRuns.take({ kind: 'job', root, slug: owner, taskId: job.taskId })
    if (!run) return later('busy', busyLine(owner))
    let settle: Awaited<ReturnType<typeof countStart>> | undefined
    try {
      settle = await countStart(root, owner)
      return await launchReserved(run, job, {
        ...hooks,
        onFinished(end) {
          void settle?.({ hasStarted: end.signal !== NEVER_STARTED })
          hooks.onFinished(end)
        },
      })
    } catch (error) {
      return refuse(messageOf(error))
    } finally {
      if (!run.child) {
        memberRuns.end(run)
        await settle?.({ hasStarted: false })
      }
    }
  }

  async function launchReserved(run: MemberRun, job: OwnedJob, hooks: LaunchHooks): Promise<Launch> {
    const { runId, root, slug } = run
    if (!hooks.isCurrent()) return later('capture_stopped', 'Listening stopped before launch')
    const missionId = job.missionId || (await prepareMission(root, job))
    if (!job.missionId) await hooks.onPrepared(missionId)
    const launch = await toolLaunch(nuvroCli, root, ambientJobRunArgs(slug, missionId))
    const isHeld = await heldElsewhere(root, slug)
    if (!hooks.isCurrent()) return later('capture_stopped', 'Listening stopped before the task could launch')
    if (isHeld) return later('busy', 'Owner started other work before launch')

    // Removes the stop request only now, without a wait before the spawn: until here it may concern another run.
    rmSync(memberLoopFilePath(root, slug, 'stop'), { force: true })
    const longestSeconds = WALL_SECONDS + AROUND_ENGINE_SECONDS
    const child = spawnMemberWorker(root, launch, { longestSeconds })
    run.child = child
    const finish = (code: number | null, signal: string | null) => {
      if (memberRuns.end(run)) hooks.onFinished({ code, signal })
    }
    child.on('close', finish).on('error', () => finish(null, NEVER_STARTED))
    for (const output of ['stdout', 'stderr'] as const)
      streamMemberLoopLines(child, output, firstPage(), { runId, slug, projectPath: root })
    return { ok: true, runId }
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

const later = (code: Launch['code'], error: string): Launch => ({ ...refuse(error), code })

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
