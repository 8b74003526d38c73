/** What a project remembers of its last duration run. */
import { join } from 'node:path'
import { type Fields, numberOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { parseLastJsonLine } from '../../../base/json/trailingJson'
import { processCommandLine } from '../../../base/process/processIdentity'
import { isoFileStamp } from '../../../base/text/timeTexts'
import { readdir, readJsonFields, readJsonStrict } from '../../../projects/ownFiles'
import { runsFolder } from '../../../projects/runsFolder'
import { teamHubDurationStatePath } from '../../hubLoop'
import type { CadenceEnd } from './cadenceChild'
import type { DurationPlan } from './loopRequest'

const KEPT_TAIL = 4000
/** So many other runs may have begun between a run's start and its receipt. */
const STARTED_MEANWHILE = 5

export interface DurationRecord extends Partial<DurationPlan> {
  ok?: boolean
  running?: boolean
  pid?: number | null
  command?: string
  resumed?: true
  /** Who started it; missing for the loop's own controls. */
  source?: string
  startedAt?: string
  /** The receipt of its start. */
  receiptPath?: string
  cadenceReceiptPath?: string | null
  /** The answer of the cadence. */
  cadence?: { ok?: boolean; ticks?: number; executedCount?: number; receiptPath?: string } | null
  finishedAt?: string
  exitCode?: number | null
  exitSignal?: string | null
  stdoutTail?: string
  stderrTail?: string
  stoppedAt?: string
  stopReceiptPath?: string
}

export async function readTeamHubDurationState(root: string): Promise<DurationRecord | null> {
  const read = await readJsonStrict(teamHubDurationStatePath(root))
  return read.ok && isRecord(read.json) ? read.json : null
}

/**
 * A process id may have been given anew, so the process must also be a cadence of this project with the recorded
 * command.
 */
export async function isRecordedCadence({ pid, command }: DurationRecord, root: string): Promise<boolean> {
  if (typeof command !== 'string' || !command.includes('team-hub-loop-cadence')) return false
  const running = await processCommandLine(pid)
  // Without a language set, macOS shows only ASCII as it is.
  return (
    running !== null &&
    [command, `--project ${root} `]
      .flatMap(text => text.split(/[^ -~]+/))
      .every(piece => running.includes(piece))
  )
}

/**
 * How far a run has come that is at work, or was ended from outside. The cadence writes its receipt after each tick,
 * and names it by its start, which comes right after the run's.
 */
export async function readCadenceSoFar(
  root: string,
  { pid, startedAt }: DurationRecord,
): Promise<DurationRecord['cadence']> {
  if (!pid || !startedAt) return null
  const start = `team-hub-loop-cadence-${isoFileStamp(new Date(startedAt))}`
  const names = await readdir(runsFolder(root)).catch(() => [])
  const candidates = names.filter(name => name >= start && name.startsWith('team-hub-loop-cadence-')).sort()
  for (const name of candidates.slice(0, STARTED_MEANWHILE)) {
    const receiptPath = join(runsFolder(root), name)
    const receipt = await readJsonFields(receiptPath).catch((): Fields => ({}))
    if (receipt.pid !== pid) continue
    const [ticks, executedCount] = [numberOf(receipt.ticksRun) ?? 0, numberOf(receipt.executedCount) ?? 0]
    return { ok: receipt.ok === true, ticks, executedCount, receiptPath }
  }
  return null
}

export function finishedRecord(
  record: DurationRecord,
  end: CadenceEnd,
  wasStopped: boolean,
  soFar: DurationRecord['cadence'],
): DurationRecord {
  const line = parseLastJsonLine(end.stdout)
  const cadence: DurationRecord['cadence'] = isRecord(line) ? (line as Fields) : soFar
  return {
    ...record,
    ok: record.ok !== false && (wasStopped || (cadence?.ok !== false && end.exitCode === 0)),
    running: false,
    finishedAt: new Date().toISOString(),
    exitCode: end.exitCode,
    exitSignal: end.exitSignal,
    cadenceReceiptPath: cadence?.receiptPath ?? record.cadenceReceiptPath ?? null,
    cadence: cadence ?? record.cadence ?? null,
    stdoutTail: end.stdout.slice(-KEPT_TAIL),
    stderrTail: end.stderr.slice(-KEPT_TAIL),
  }
}

export const statusOf = (record: DurationRecord, running: boolean) => ({
  ok: true,
  found: true,
  running,
  infinite: record.infinite === true,
  minutes: record.minutes ?? 0,
  ticks: record.ticks ?? 0,
  intervalMinutes: record.intervalMinutes ?? 0,
  pid: record.pid ?? null,
  receiptPath: record.receiptPath ?? null,
  cadenceReceiptPath: record.cadenceReceiptPath ?? null,
  cadenceOk: record.cadence?.ok ?? null,
  cadenceExecutedCount: record.cadence?.executedCount ?? 0,
  cadenceTicks: record.cadence?.ticks ?? record.ticks ?? 0,
})
