/** Says in one line whether a project's background loop works, idles, is stuck or is off. It only reads, and never fails. */

import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import type { TeamLoopPulse } from '../../../types'
import { MINUTE_MS } from '../../base/durations'
import { type Fields, hasText, listOf, numberOf, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { sortedBy } from '../../base/lists'
import { sendSignal } from '../../base/process/sendSignal'
import { pluralize } from '../../base/text/pluralize'
import { isoFileStamp, lengthOfTime } from '../../base/text/timeTexts'
import { readdir, readJsonFields } from '../../projects/ownFiles'
import { runsFolder } from '../../projects/runsFolder'
import { teamHubLoopControlPath } from '../hubLoop'
import { type PassOutcome, passOutcome } from '../loop/passOutcome'
import { loopStatePath } from '../loopState'
import { joinParts } from '../model/shared/text'

const RECEIPTS = 'team-hub-loop-cadence-'
const RECEIPTS_READ = 40
const RECENT_TICKS = 5
const FAILURES_UNTIL_STUCK = 3

const EMPTY_PULSE: TeamLoopPulse = {
  state: 'off',
  lastTickAt: null,
  minutesSinceTick: null,
  intervalMinutes: 4,
  lastDidWork: false,
  executedCount: 0,
  stuckSince: null,
  reason: 'No background team runs yet.',
  fixCommand: null,
  recentTicks: [],
}

/** A run of the loop, or a tick of an endless run. */
interface Run extends PassOutcome {
  finishedAt: string
  executedCount: number
  runnableCount: number
  intervalMinutes: number | undefined
}

export async function readTeamLoopPulse(
  root: string,
  { now = Date.now(), home = homedir() }: { now?: number; home?: string } = {},
): Promise<TeamLoopPulse> {
  const [runs, loop, control] = await Promise.all([
    readNewestRuns(runsFolder(root), now),
    readJsonFields(loopStatePath(home)),
    readJsonFields(teamHubLoopControlPath(root)),
  ])
  const [newest] = runs
  if (!newest) return EMPTY_PULSE

  const { kind, executedCount, fixCommand } = newest
  const age = Math.max(0, (now - Date.parse(newest.finishedAt)) / MINUTE_MS)
  const minutes = Math.floor(age)
  // The receipt first: launch agents have their own interval and leave no loop state.
  const intervalMinutes =
    newest.intervalMinutes ?? positive(loop.intervalMinutes) ?? EMPTY_PULSE.intervalMinutes
  const pulse: TeamLoopPulse = {
    ...EMPTY_PULSE,
    lastTickAt: newest.finishedAt,
    minutesSinceTick: minutes,
    intervalMinutes,
    lastDidWork: kind === 'worked',
    executedCount,
    recentTicks: runs.slice(0, RECENT_TICKS).map(recentTickOf),
  }

  if (age > 2 * intervalMinutes + 6 && !isLoopLive(loop, root)) {
    return { ...pulse, reason: `Off. Nothing has run for ${lengthOfTime(minutes)}.` }
  }

  const lastGood = runs.findIndex(run => run.kind !== 'failed')
  const failures = lastGood < 0 ? runs : runs.slice(0, lastGood)
  if (failures.length >= FAILURES_UNTIL_STUCK)
    return { ...pulse, fixCommand, ...stuckSince(failures.at(-1)!, newest) }

  const idle = kind === 'failed' ? 'could not do its work' : 'found nothing to do'
  const outcome = pulse.lastDidWork ? `did ${pluralize(executedCount, 'piece')} of work` : idle
  return {
    ...pulse,
    fixCommand,
    state: pulse.lastDidWork ? 'working' : 'idle',
    reason: control.paused
      ? 'Paused. The background loop is waiting for you to resume it.'
      : joinParts([`Ran ${minutes} min ago and ${outcome}.`, newest.error], ' '),
  }
}

function stuckSince({ finishedAt }: Run, { error }: Run): Partial<TeamLoopPulse> {
  const day = new Date(finishedAt).toLocaleDateString('en-US', {
    month: 'short',
    day: 'numeric',
    timeZone: 'UTC',
  })
  return { state: 'stuck', stuckSince: finishedAt, reason: `Stuck since ${day}. ${error}` }
}

const recentTickOf = ({ finishedAt, kind, executedCount, runnableCount, error }: Run) => ({
  at: finishedAt,
  ok: kind !== 'failed',
  executedCount,
  runnableCount,
  error: error || null,
})

const isLoopLive = ({ on, projectPath, pid }: Fields, root: string): boolean =>
  Boolean(on) &&
  hasText(projectPath) &&
  resolve(projectPath) === resolve(root) &&
  Number.isInteger(pid) &&
  Number(pid) > 0 &&
  sendSignal(Number(pid), 0)

/**
 * Newest first. Files are sorted by the time in their name. Damaged ones, and those from a time when the clock was
 * ahead, don't hide the others.
 */
async function readNewestRuns(folder: string, now: number): Promise<Run[]> {
  const latestName = `${RECEIPTS}${isoFileStamp(new Date(now))}.json`
  const names = (await readdir(folder).catch(() => []))
    .filter(name => name.startsWith(RECEIPTS) && name.endsWith('.json') && name <= latestName)
    .sort()
    .slice(-RECEIPTS_READ)
    .reverse()
  const receipts = await Promise.all(names.map(name => readJsonFields(join(folder, name))))
  const runs = receipts.flatMap(runsOf).filter(({ finishedAt }) => Date.parse(finishedAt) <= now)
  return sortedBy(runs, run => -Date.parse(run.finishedAt))
}

function runsOf(receipt: Fields): Run[] {
  const intervalMinutes = positive(receipt.intervalMinutes)
  const ticks = receipt.infinite === true ? listOf(receipt.ticks).filter(isRecord) : []
  // A tick that was killed has no summary.
  const passes = ticks.map(tick => ({
    executedCount: 0,
    runnableCount: 0,
    ...recordOf(tick.summary),
    ...tick,
  }))
  return (passes.length > 0 ? passes : [receipt]).flatMap((pass: Fields) => {
    const finishedAt = textOf(pass.finishedAt)
    const [executedCount, runnableCount] = [numberOf(pass.executedCount), numberOf(pass.runnableCount)]
    if (typeof pass.ok !== 'boolean' || Number.isNaN(Date.parse(finishedAt))) return []
    if (executedCount === null || runnableCount === null) return []
    const outcome = passOutcome(pass)
    // The pass that was at work leaves its own receipt.
    return outcome.kind === 'busy'
      ? []
      : { finishedAt, executedCount, runnableCount, intervalMinutes, ...outcome }
  })
}

const positive = (value: unknown): number | undefined => Math.max(0, numberOf(value) ?? 0) || undefined
