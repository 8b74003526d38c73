/**
 * Runs the loop's passes one after another: once, some times, or without end. It doesn't catch a stop from outside,
 * which ends it at once; a pass that is under way then finishes on its own.
 */
import { dirname, join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { LONGEST_TIMER_MS, MINUTE_MS } from '../../../base/durations'
import { listOf, recordOf, textOf } from '../../../base/json/fields'
import { count } from '../../../base/lists'
import { createGit } from '../../../base/process/git'
import { readJsonStrict } from '../../../projects/ownFiles'
import { teamHubLoopControlPath } from '../../hubLoop'
import { pruneReceipts } from '../pruneReceipts'
import { newReceiptPath, writeReceipt } from '../receipts'
import type { ScriptHost } from '../scriptHost'
import { runCompanyShapeMaintenance } from './companyShapeMaintenance'
import { runTick, type TickOptions, type TickRecord } from './runTick'

export const CADENCE = 'team-hub-loop-cadence'

/** An endless run keeps only its last records. */
const TICK_WINDOW = 50
const TICKS_BETWEEN_PRUNINGS = 20
const MOST_TOLD = 5

export interface CadenceOptions extends TickOptions {
  /** Infinity for an endless run. */
  ticks: number
  intervalMinutes: number
  stopOnFail: boolean
  ignorePause: boolean
  maintainsCompanyShape: boolean
  companyShapeStatusFixture: string | null
}

export interface CadenceNeeds {
  host: ScriptHost
  wait?: (ms: number) => Promise<unknown>
}

/** Answers the run's summary. */
export async function runCadence(options: CadenceOptions, needs: CadenceNeeds) {
  const { projectPath, execute, autonomyConfirmed, companyShapeStatusFixture } = options
  const infinite = options.ticks === Infinity
  const controlPath = teamHubLoopControlPath(projectPath)
  const how = { mode: execute ? 'execute' : 'dry-run', autonomyConfirmed }
  const receiptPath = newReceiptPath(projectPath, CADENCE)
  const settings = {
    pid: process.pid,
    projectPath,
    controlPath,
    infinite,
    ticksRequested: infinite ? null : options.ticks,
    intervalMinutes: options.intervalMinutes,
    stopOnFail: options.stopOnFail,
    companyShapeProofMaintenance: options.maintainsCompanyShape,
    startedAt: new Date().toISOString(),
  }
  const leaveReceipt = (fields: object) =>
    writeReceipt(
      projectPath,
      CADENCE,
      { ...fields, ...settings, finishedAt: new Date().toISOString() },
      receiptPath,
    )

  const { paused, reason } = await readControl(controlPath)
  if (paused && !options.ignorePause) {
    const result = { ok: true, ...how, paused, runnableCount: 0, executedCount: 0 }
    await leaveReceipt({ ...result, pauseReason: reason, ticks: [] })
    return { ...result, ticks: 0, companyShapeMaintenanceCount: 0, receiptPath }
  }

  async function report({ ticks, ticksRun, ...totals }: Run, maintenance: Maintenance[] = []) {
    const result = {
      ok: [...ticks, ...maintenance].every(({ ok }) => ok),
      ...how,
      infinite,
      ...totals,
      companyShapeMaintenanceCount: count(maintenance, ({ executed }) => executed),
    }
    await leaveReceipt({
      ...result,
      paused: false,
      ticksRun,
      companyShapeStatusFixture,
      ticks,
      companyShapeMaintenance: maintenance,
    })
    return { ...result, ticks: ticksRun, ...setbacksOf(ticks), receiptPath }
  }

  // After each tick, since a stop from outside leaves no time for it.
  const run = await runTicks(options, needs, sofar => report(sofar).catch(() => {}))
  if (!options.maintainsCompanyShape) return report(run)
  const maintenance = { projectPath, execute, fixture: companyShapeStatusFixture }
  return report(run, [await runCompanyShapeMaintenance(maintenance, needs.host)])
}

type Maintenance = Awaited<ReturnType<typeof runCompanyShapeMaintenance>>
type Run = Awaited<ReturnType<typeof runTicks>>

/** The newest failures, for the run's answer. */
function setbacksOf(ticks: TickRecord[]) {
  const listed = (name: string) => ticks.flatMap(({ summary }) => listOf(summary?.[name])).slice(-MOST_TOLD)
  return { failedActions: listed('failedActions'), skippedActions: listed('skippedActions') }
}

/** The system starts its services with a PATH that holds neither the runtime nor the command-line tool. */
export function childEnv(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const usual = [dirname(process.execPath), '/opt/homebrew/bin', '/usr/local/bin']
  const folders = [...usual, env.HOME && join(env.HOME, '.local/bin'), ...textOf(env.PATH).split(':')]
  return { ...env, PATH: [...new Set(folders.filter(Boolean))].join(':') }
}

async function runTicks(
  options: CadenceOptions,
  { host, wait = pause }: CadenceNeeds,
  tell: (sofar: Run) => Promise<unknown>,
) {
  const { projectPath, intervalMinutes, stopOnFail, ignorePause } = options
  const run = {
    ticks: [] as TickRecord[],
    ticksRun: 0,
    pausedMidRun: false,
    runnableCount: 0,
    executedCount: 0,
    /** Passes that only woke members, who look for work themselves. */
    memberBatchCount: 0,
  }
  while (!run.pausedMidRun) {
    const tick = await runTick(++run.ticksRun, options, host)
    run.ticks = [...run.ticks, tick].slice(-TICK_WINDOW)
    run.runnableCount += Number(tick.summary?.runnableCount) || 0
    run.executedCount += Number(tick.summary?.executedCount) || 0
    run.memberBatchCount += Number(tick.summary?.memberOperateKicked === true)
    if (run.ticksRun % TICKS_BETWEEN_PRUNINGS === 0)
      await pruneReceipts({ repoRoot: projectPath, git: createGit(() => host.env), apply: true })
    if (run.ticksRun >= options.ticks || (stopOnFail && !tick.ok)) break
    await tell(run)
    if (intervalMinutes > 0) await wait(Math.min(intervalMinutes * MINUTE_MS, LONGEST_TIMER_MS))
    run.pausedMidRun = !ignorePause && (await readControl(teamHubLoopControlPath(projectPath))).paused
  }
  return run
}

/** Throws if the switch can't be read: it may say "paused". */
async function readControl(controlPath: string) {
  const read = await readJsonStrict(controlPath)
  if (!read.ok) throw new Error(`${controlPath} can't be read: ${read.error}`)
  const { paused, reason } = recordOf(read.json)
  return { paused: Boolean(paused), reason: textOf(reason) }
}
