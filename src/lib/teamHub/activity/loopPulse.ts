/** Says in one line whether a project's background loop works, idles, is stuck or is off. It only reads, and never fails. */

import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import type { TeamLoopPulse } from '../../../types'
import { MINUTE_MS } from '../../base/durations'
import { type Fields, hasText, listOf, numberOf, recordOf, textOf } from '../../base/json/fields'
import { sendSignal } from '../../base/process/sendSignal'
import { pluralize } from '../../base/text/pluralize'
import { readdir, readJsonFields } from '../../projects/ownFiles'
import { runsFolder } from '../../projects/runsFolder'
import { teamHubLoopControlPath } from '../hubLoop'
import { loopStatePath } from '../loopState'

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

const EXPLANATIONS = [
  ['runner exceeded the tick budget', 'The last tick ran out of time.'],
  ['native_goal_not_started', 'One mission needs a Codex goal that this loop cannot start.'],
  ['Session ID already in use', 'A stuck Claude session is blocking it.'],
] as const

/** The id goes into a command that the person may paste into a shell. */
const BLOCKING_MISSION = /mission_id["']?\s*:\s*["']([A-Za-z\d][\w-]*)["']/

interface CadenceReceipt {
  ok: boolean
  finishedAt: string
  executedCount: number
  runnableCount: number
  intervalMinutes: number | undefined
  errorText: string
}

export async function readTeamLoopPulse(
  root: string,
  { now = Date.now(), home = homedir() }: { now?: number; home?: string } = {},
): Promise<TeamLoopPulse> {
  const [receipts, loop, control] = await Promise.all([
    readNewestReceipts(runsFolder(root)),
    readJsonFields(loopStatePath(home)),
    readJsonFields(teamHubLoopControlPath(root)),
  ])
  const [newest] = receipts
  if (!newest) return EMPTY_PULSE

  const { executedCount } = newest
  const age = Math.max(0, (now - Date.parse(newest.finishedAt)) / MINUTE_MS)
  const minutes = Math.floor(age)
  // The receipt first: a launch agent has an interval of its own and leaves no loop state.
  const intervalMinutes =
    newest.intervalMinutes ?? positive(loop.intervalMinutes) ?? EMPTY_PULSE.intervalMinutes
  const pulse: TeamLoopPulse = {
    ...EMPTY_PULSE,
    lastTickAt: newest.finishedAt,
    minutesSinceTick: minutes,
    intervalMinutes,
    lastDidWork: executedCount > 0,
    executedCount,
    recentTicks: receipts.slice(0, RECENT_TICKS).map(recentTickOf),
  }

  if (age > 2 * intervalMinutes + 6 && !isLoopLive(loop, root)) {
    const silence = minutes < 60 ? `${minutes} min` : pluralize(Math.floor(minutes / 60), 'hour')
    return { ...pulse, reason: `Off. Nothing has run for ${silence}.` }
  }

  const lastGood = receipts.findIndex(receipt => receipt.ok || receipt.executedCount !== 0)
  const failures = lastGood < 0 ? receipts : receipts.slice(0, lastGood)
  if (failures.length >= FAILURES_UNTIL_STUCK) return { ...pulse, ...stuck(newest, failures.at(-1)!) }

  const outcome = pulse.lastDidWork
    ? `did ${pluralize(executedCount, 'piece')} of work`
    : 'found nothing to do'
  return {
    ...pulse,
    state: pulse.lastDidWork ? 'working' : 'idle',
    reason: control.paused
      ? 'Paused. The background loop is waiting for you to resume it.'
      : `Ran ${minutes} min ago and ${outcome}.`,
  }
}

function stuck({ errorText }: CadenceReceipt, { finishedAt }: CadenceReceipt): Partial<TeamLoopPulse> {
  const day = new Date(finishedAt).toLocaleDateString('en-US', {
    month: 'short',
    day: 'numeric',
    timeZone: 'UTC',
  })
  const missionId = BLOCKING_MISSION.exec(errorText)?.[1]
  return {
    state: 'stuck',
    stuckSince: finishedAt,
    reason: `Stuck since ${day}. ${explain(errorText)}`,
    fixCommand: missionId ? `nuvro mission stop ${missionId}` : null,
  }
}

const explain = (errorText: string): string =>
  EXPLANATIONS.find(([sign]) => errorText.includes(sign))?.[1] ?? 'The last tick failed.'

const recentTickOf = ({ finishedAt, ok, executedCount, runnableCount, errorText }: CadenceReceipt) => ({
  at: finishedAt,
  ok,
  executedCount,
  runnableCount,
  error: ok ? null : explain(errorText),
})

const isLoopLive = ({ on, projectPath, pid }: Fields, root: string): boolean =>
  Boolean(on) &&
  hasText(projectPath) &&
  resolve(projectPath) === resolve(root) &&
  Number.isInteger(pid) &&
  Number(pid) > 0 &&
  sendSignal(Number(pid), 0)

/** Newest first: a name holds its time. One that a failed or killed run left behind doesn't hide the others. */
async function readNewestReceipts(folder: string): Promise<CadenceReceipt[]> {
  const names = (await readdir(folder).catch(() => []))
    .filter(name => name.startsWith('team-hub-loop-cadence-') && name.endsWith('.json'))
    .sort()
    .slice(-RECEIPTS_READ)
    .reverse()
  const records = await Promise.all(names.map(name => readJsonFields(join(folder, name))))
  return records.flatMap(record => receiptOf(record) ?? [])
}

function receiptOf(record: Fields): CadenceReceipt | undefined {
  const { ok } = record
  const finishedAt = textOf(record.finishedAt)
  const [executedCount, runnableCount] = [numberOf(record.executedCount), numberOf(record.runnableCount)]
  if (typeof ok !== 'boolean' || Number.isNaN(Date.parse(finishedAt))) return
  if (executedCount === null || runnableCount === null) return
  const errorText = listOf(record.tickReceipts ?? record.ticks)
    .map(recordOf)
    .flatMap(({ reason, stderr }) => [reason, stderr].filter(hasText))
    .join('\n')
  const intervalMinutes = positive(record.intervalMinutes)
  return { ok, finishedAt, executedCount, runnableCount, intervalMinutes, errorText }
}

const positive = (value: unknown): number | undefined => Math.max(0, numberOf(value) ?? 0) || undefined
