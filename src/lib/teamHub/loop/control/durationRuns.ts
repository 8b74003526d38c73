/**
 * The loop as the application keeps it running: for some minutes or without end, one run for each project. A run that
 * acts also sets the left-on flag, by which it comes back after a restart. Start, stop, status and the child's end take
 * turns, so that none writes over what another has just recorded.
 */
import { refuse } from '../../../base/answers'
import { createKeyedQueue } from '../../../base/async/keyedQueue'
import { MINUTE_MS } from '../../../base/durations'
import { messageOf } from '../../../base/errors'
import { textOf } from '../../../base/json/fields'
import { isPidAlive } from '../../../base/process/processIdentity'
import { sendSignal } from '../../../base/process/sendSignal'
import { type FolderTrust, TEAM_NOT_TRUSTED } from '../../../security/folderTrust/folderTrust'
import { teamHubDurationRunKey, teamHubDurationStatePath } from '../../hubLoop'
import type { createLoopState, RunningLoop } from '../../loopState'
import { endMemberOperateBatch, hasMemberOperateBatch } from '../actions/memberBatch'
import {
  type CadenceChild,
  type CadenceChildNeeds,
  type CadenceEnd,
  spawnTeamHubDurationCadence,
} from './cadenceChild'
import {
  type DurationRecord,
  finishedRecord,
  isRecordedCadence,
  readCadenceSoFar,
  readTeamHubDurationState,
  statusOf,
} from './durationRecord'
import type { LoopFiles } from './loopFiles'
import { type DurationPlan, type LoopRequest, modeOf, planTeamHubDuration } from './loopRequest'
import { smokeTeamHubLoopCadenceResult } from './selfTestResults'

export interface DurationRunsNeeds extends CadenceChildNeeds {
  files: LoopFiles
  loopState: ReturnType<typeof createLoopState>
  /** Starts no child. */
  isSelfTest: boolean
  folderTrust: Pick<FolderTrust, 'trustForTeam' | 'mayTeamWork'>
  /** The signed-in person, as `accountOwner` names them. */
  whoIsIn: () => Promise<string>
  /** The projects in which this application let the loop act. Members it has woken may still work. */
  actedIn: Set<string>
}

export type DurationRuns = ReturnType<typeof createDurationRuns>

interface Run {
  child: CadenceChild
  stopping?: true
}

type Origin = Pick<DurationRecord, 'resumed' | 'source'>

const START = 'team-hub-loop-duration-start'

export function createDurationRuns(needs: DurationRunsNeeds) {
  const { files, loopState, isSelfTest } = needs
  const runs = new Map<string, Run>()
  /** Loops that are left on, and yet were stopped. The next start of the application brings them back. */
  const offUntilRestart = new Set<string>()
  const queue = createKeyedQueue()
  let isQuitting = false

  const inTurn = <Value>(root: string, work: () => Promise<Value>) => queue(teamHubDurationRunKey(root), work)
  const runOf = (root: string) => runs.get(teamHubDurationRunKey(root))
  const writeTeamHubDurationState = (root: string, record: DurationRecord) =>
    files.save(teamHubDurationStatePath(root), record)

  async function isRunning(root: string, record: DurationRecord | null): Promise<boolean> {
    if (!record?.running || !record.pid) return false
    return isSelfTest || runOf(root)?.child.pid === record.pid || isRecordedCadence(record, root)
  }

  async function isBusy(root: string): Promise<boolean> {
    const [run, record] = [runOf(root), await readTeamHubDurationState(root)]
    return (run && !run.stopping) || (isPidAlive(record?.pid) && isRunning(root, record))
  }

  /** The flag, if it is on for this project. */
  async function leftOn(root: string) {
    const flag = await loopState.readTarquenLoopState()
    const isOwn =
      flag?.on === true && teamHubDurationRunKey(textOf(flag.projectPath)) === teamHubDurationRunKey(root)
    return isOwn ? flag : null
  }

  const keepOff = (root: string) => void offUntilRestart.add(teamHubDurationRunKey(root))
  const letComeBack = (root: string) => void offUntilRestart.delete(teamHubDurationRunKey(root))

  async function clearFlag(root: string, reason: string) {
    if (await leftOn(root)) await loopState.clearTarquenLoopState({ projectPath: root, reason })
  }

  /** Starts the child and records it. If recording fails, the child is ended, since no view could stop it. */
  async function launch(root: string, request: LoopRequest, plan: DurationPlan, origin: Origin) {
    const kind = origin.resumed ? 'team-hub-loop-duration-resume' : START
    const facts = { ...origin, ...plan, startedAt: new Date().toISOString() }
    let child: CadenceChild | undefined
    try {
      child = await spawnTeamHubDurationCadence(root, request, plan, needs)
      if (isQuitting) throw new Error('The application is closing.')
      watch(root, { child })
      if (request.execute) needs.actedIn.add(root)
      const { pid, command } = child
      const started = { ok: true as const, running: true, ...facts, pid, command, cadenceReceiptPath: null }
      const receiptPath = await files.leaveReceipt(root, kind, { ...started, projectPath: root })
      await writeTeamHubDurationState(root, { ...started, receiptPath, cadence: null })
      return { ...started, receiptPath }
    } catch (failure) {
      child?.stop()
      const failed = { ok: false as const, running: false, ...facts, error: messageOf(failure) }
      return {
        ...failed,
        receiptPath: await files.leaveReceipt(root, kind, { ...failed, projectPath: root }),
      }
    }
  }

  function watch(root: string, run: Run) {
    runs.set(teamHubDurationRunKey(root), run)
    // If it fails, the record says "running" until the next status.
    run.child.closed.then(end => inTurn(root, () => finish(root, run, end))).catch(() => {})
  }

  async function finish(root: string, run: Run, end: CadenceEnd) {
    if (runOf(root) === run) runs.delete(teamHubDurationRunKey(root))
    const record = await readTeamHubDurationState(root)
    // A later run owns the record.
    if (record?.pid !== run.child.pid) return
    const wasStopped = Boolean(record.stoppedAt || run.stopping)
    if (!record.infinite && !wasStopped && !record.source) await clearFlag(root, 'duration-complete')
    const soFar = await readCadenceSoFar(root, record)
    await writeTeamHubDurationState(root, finishedRecord(record, end, wasStopped, soFar))
  }

  async function start(root: string, request: LoopRequest, source?: string) {
    if (await isBusy(root)) return refuse('A timed orchestration loop is already running.')
    const plan = planTeamHubDuration(request)
    const how = { mode: modeOf(request), ...plan }
    if (isSelfTest) return { ...how, ...(await startForSelfTest(root, request, plan, source)) }

    const enabledBy = await needs.whoIsIn()
    const launched = await launch(root, { ...request, enabledBy }, plan, { source })
    const { receiptPath, startedAt } = launched
    if (!launched.ok) return { ok: false, ...how, receiptPath, error: launched.error }
    const { pid } = launched
    if (request.execute && !source) {
      letComeBack(root)
      await loopState.writeTarquenLoopState({
        on: true,
        projectPath: teamHubDurationRunKey(root),
        mode: plan.infinite ? 'infinity' : 'minutes',
        minutes: plan.infinite ? null : plan.minutes,
        intervalMinutes: plan.intervalMinutes,
        execute: true,
        pid,
        startedAt,
        enabledBy,
      })
    }
    return { ok: true, ...how, pid, receiptPath, cadenceReceiptPath: null, executedCount: 0 }
  }

  async function startForSelfTest(root: string, request: LoopRequest, plan: DurationPlan, source?: string) {
    const cadence = await smokeTeamHubLoopCadenceResult(root, { ...request, ...plan }, files)
    const result = { ok: cadence.ok, pid: process.pid, cadenceReceiptPath: cadence.receiptPath }
    const started = {
      ...result,
      running: true,
      ...plan,
      startedAt: new Date().toISOString(),
      cadence,
      source,
    }
    const receiptPath = await files.leaveReceipt(root, START, { ...started, projectPath: root })
    await writeTeamHubDurationState(root, { ...started, receiptPath })
    return { ...result, receiptPath, executedCount: cadence.executedCount }
  }

  /** Confirmed by the person at the start, for a bounded run only until its time is up. */
  async function resume(root: string) {
    const flag = !offUntilRestart.has(teamHubDurationRunKey(root)) && (await leftOn(root))
    if (!flag || (await isBusy(root))) return
    const rest = restOf(flag)
    if (!rest) return clearFlag(root, 'duration-complete')
    if (!(await needs.folderTrust.mayTeamWork(root))) return
    const request = { execute: true, enabledBy: flag.enabledBy }
    const launched = await launch(root, request, planTeamHubDuration(rest), { resumed: true })
    if (launched.ok)
      await loopState.writeTarquenLoopState({ ...flag, pid: launched.pid, resumedAt: launched.startedAt })
  }

  async function status(root: string) {
    const record = await readTeamHubDurationState(root)
    if (!record) return { ok: true, found: false, running: false }
    const running = await isRunning(root, record)
    if (record.running && !running) {
      const finishedAt = record.finishedAt ?? new Date().toISOString()
      // The answer is right anyway, and the next status tries again.
      await writeTeamHubDurationState(root, { ...record, running, finishedAt }).catch(() => {})
    }
    const cadence = record.cadence ?? (await readCadenceSoFar(root, record))
    return statusOf({ ...record, cadence, cadenceReceiptPath: cadence?.receiptPath }, running)
  }

  async function stop(root: string, source?: string) {
    const [run, record] = [runOf(root), await readTeamHubDurationState(root)]
    const runningBefore = await isRunning(root, record)
    if (run) stopRun(run)
    await endMemberOperateBatch(root)
    if (runningBefore && !isSelfTest && record?.pid !== run?.child.pid) sendSignal(record!.pid!, 'SIGTERM')
    if (source) keepOff(root)
    else await clearFlag(root, 'stopped-by-user')
    if (!source && (await leftOn(root)))
      return refuse('The loop has stopped, but that could not be saved, so it will start again.')
    if (!record) return { ok: true, found: false, stopped: Boolean(run) }

    const result = {
      ok: true,
      found: true,
      runningBefore,
      startReceiptPath: record.receiptPath ?? null,
      cadenceReceiptPath: record.cadenceReceiptPath ?? null,
      pid: record.pid ?? null,
      signal: runningBefore ? 'SIGTERM' : null,
    }
    const receiptPath = await files.leaveReceipt(root, 'team-hub-loop-duration-stop', {
      ...result,
      projectPath: root,
      source,
    })
    const stoppedAt = new Date().toISOString()
    await writeTeamHubDurationState(root, {
      ...record,
      running: false,
      stoppedAt,
      stopReceiptPath: receiptPath,
    })
    return { ...result, stopped: runningBefore, receiptPath }
  }

  return {
    /** `source` is who asks, unless it is the loop's own controls. Only those set and clear the left-on flag. */
    async startTeamHubDurationRun(root: string, request: LoopRequest, source?: string) {
      // Not in turn, so the status can be read while the person decides.
      if (request.execute && !(await needs.folderTrust.trustForTeam(root))) return refuse(TEAM_NOT_TRUSTED)
      return inTurn(root, () => start(root, request, source))
    },
    readTeamHubDurationStatus: (root: string) => inTurn(root, () => status(root)),
    stopTeamHubDurationRun: (root: string, source?: string) => inTurn(root, () => stop(root, source)),
    /** Does nothing unless the flag is on for this project and no run of it is alive. */
    resumeDurationRun: (root: string) => inTurn(root, () => resume(root)),
    /** A loop that is left on stays off until `letComeBack` or the next start of the application. */
    keepOff,
    letComeBack,

    /** Members woken by the loop go on after it. A stop ends them, too. */
    hasWokenMembers: hasMemberOperateBatch,

    /** The projects whose loop this application runs. */
    projectsAtWork: (): string[] => [...runs.keys()],

    /** For a quit: also waits until the woken members are told. Leaves the flag. */
    async end(): Promise<void> {
      isQuitting = true
      runs.forEach(stopRun)
      await Promise.all(Array.from(needs.actedIn, endMemberOperateBatch))
    },
  }
}

/** The whole minutes left of a bounded run; null when it is over. */
function restOf(flag: RunningLoop): LoopRequest | null {
  if (flag.mode === 'infinity') return flag
  const { minutes, intervalMinutes } = planTeamHubDuration(flag)
  const left = Math.floor(minutes - (Date.now() - Date.parse(flag.startedAt)) / MINUTE_MS)
  // The last pass must not come after the run's planned end.
  return left >= 1
    ? { minutes: Math.min(left, minutes), intervalMinutes: Math.min(intervalMinutes, left) }
    : null
}

function stopRun(run: Run): void {
  run.stopping = true
  run.child.stop()
}
