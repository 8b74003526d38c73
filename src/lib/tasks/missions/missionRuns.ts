/**
 * Missions are run by the command-line tool. This starts its runner, tells what it prints line by line, and stops it. No
 * timer is set here: the runner ends by itself within its wall time.
 */
import type { ChildProcess } from 'node:child_process'
import type { MissionEvent, MissionRunResult, Result } from '../../../types'
import type { MissionRun } from '../../application/requests/runs'
import { refuse } from '../../base/answers'
import { pathExistsAsync } from '../../base/files/fileProbes'
import { trimmedTextOf } from '../../base/json/fields'
import { parseTrailingJsonObject } from '../../base/json/trailingJson'
import { readLines } from '../../base/process/readLines'
import { keepNewest } from '../../base/process/runProcessCapture'
import { truncate } from '../../base/text/plainText'
import { memberLoopSlug } from '../../members/identity'
import { memberProfilePath } from '../../members/memberFiles'
import type { StartWork } from '../../members/startWork'
import type { MissionRunExit } from '../../notifications/notificationSources'
import { readMissionLinesForSurface } from '../surface/missionSurfaceShape'
import type { TaskCommandNeeds } from '../taskCommand'
import { missionFailure } from './missionFailure'
import { newMissionRunId } from './runId'
import { type MissionRunLimits, missionRunOptions } from './runOptions'

const LONGEST_LINE = 6000
const RESULT_KEPT = 200_000

export interface MissionRunsNeeds extends Pick<TaskCommandNeeds, 'nuvroCli'> {
  startWork: StartWork
  /** By run id. A quit ends these runs. */
  activeMissionRuns: Map<string, MissionRun>
  noteMissionRunExit: (exit: MissionRunExit) => Promise<unknown>
}

export type MissionRuns = ReturnType<typeof createMissionRuns>

type Tell = (event: MissionEvent) => void

export function createMissionRuns(needs: MissionRunsNeeds) {
  const { startWork, nuvroCli, activeMissionRuns, noteMissionRunExit } = needs

  async function start(
    root: string,
    askedId: unknown,
    asked: unknown,
    tell: Tell,
  ): Promise<MissionRunResult> {
    const missionId = trimmedTextOf(askedId)
    if (!missionId) return refuse('mission id required')
    const { missions } = await readMissionLinesForSurface(root)
    const mission = missions.find(({ id }) => id === missionId)
    if (!mission) return refuse('mission not found')
    // The id comes from a file of the project. With a dash, the tool would read an option.
    if (missionId.startsWith('-')) return refuse('mission id cannot start with -')

    const options = missionRunOptions(asked)
    const slug = memberLoopSlug(mission.owner)
    const isMember = slug && (await pathExistsAsync(memberProfilePath(root, slug)))

    // Listed before anything waits again, so of two starts only one gets through.
    const running = activeMissionRunFor(missionId)
    if (running) return { ...refuse('mission already running', 'already_running'), ...running }
    const runId = newMissionRunId(Date.now(), 6)
    const end = () => activeMissionRuns.delete(runId)
    const run = { kind: 'mission', root, missionId, slug: isMember ? slug : '', end } as const
    activeMissionRuns.set(runId, run)
    const start = await startWork(run, {}, () => nuvroCli.launchIn(root, runArgs(missionId, options)))
    if (!start.ok) return start
    const line = `Started mission ${missionId}${options.label ? ` for ${options.label}` : ''}.`
    tell({ missionId, runId, type: 'started', line })
    follow(start.child, { missionId, runId }, tell)
    return { ok: true, runId, options }
  }

  function follow(child: ChildProcess, run: { missionId: string; runId: string }, tell: Tell): void {
    const { missionId } = run
    const stdout = keepNewest(child.stdout, RESULT_KEPT)
    for (const type of ['stdout', 'stderr'] as const) {
      const output = child[type]
      const take = (line: string) => line.trim() && tell({ ...run, type, line: shortened(line.trimEnd()) })
      if (output) readLines(output, take, { longest: 2 * LONGEST_LINE })
    }
    child.on('error', ({ message }) => tell({ ...run, type: 'error', line: message }))
    child.on('close', (code, signal) => {
      const failure = missionFailure(parseTrailingJsonObject(stdout()) ?? {})
      // A stop by the person counts as SIGTERM, however the runner ends.
      const endedBy = child.killed ? 'SIGTERM' : signal
      // The window hears of the end even if no notice can be kept.
      noteMissionRunExit({ missionId, code, signal: endedBy, failure }).catch(() => {})
      const how = signal ? `by ${signal}` : `with code ${code ?? 0}`
      tell({ ...run, type: 'exit', line: `Mission ${missionId} exited ${how}.`, code, signal })
    })
  }

  /** In any project. */
  function activeMissionRunFor(missionId: string) {
    const [runId, run] = [...activeMissionRuns].find(([, run]) => run.missionId === missionId) ?? []
    return run && { runId, pid: run.child?.pid }
  }

  /** The run stays listed until it has really ended. */
  function stop(runId: unknown): Result {
    const run = activeMissionRuns.get(trimmedTextOf(runId))
    if (!run?.child) return refuse('mission run not found')
    run.child.kill('SIGTERM')
    return { ok: true }
  }

  return { start, stop }
}

const runArgs = (missionId: string, { maxTicks, maxWallSeconds, cadence }: MissionRunLimits) => [
  ...['mission', 'run', missionId, '--max-ticks', String(maxTicks), '--max-wall', String(maxWallSeconds)],
  ...(cadence ? ['--cadence', cadence] : []),
  '--json',
]

const shortened = (line: string) => truncate(line, LONGEST_LINE, '...')
