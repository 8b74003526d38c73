/**
 * Wakes a few members in the background, one batch at a time. The lock only names the last batch and the last stop: it is
 * never removed, and is free once that process has gone.
 */
import { join } from 'node:path'
import { messageOf } from '../../../base/errors'
import { type Fields, firstText, recordOf, textOf, trimmedTextOf } from '../../../base/json/fields'
import {
  isAnotherProcess,
  isPidAlive,
  processCommandLine,
  processIdentity,
} from '../../../base/process/processIdentity'
import { sendSignal } from '../../../base/process/sendSignal'
import { identityFields } from '../../../memberRuns/lease/leaseHolder'
import { readJsonStrict, writeJsonAtomic } from '../../../projects/ownFiles'
import type { ScriptHost } from '../scriptHost'

const BATCH = 'member-operate-batch'
const MEMBERS = 2
const SECONDS_PER_MEMBER = 900
/** The members run in turn, and each needs a little time around its work. */
const OVERDUE_MS = ((SECONDS_PER_MEMBER + 30) * MEMBERS + 150) * 1000

export type BatchStart =
  | { kicked: true; pid: number; startedAt: string; lockPath: string; command: string }
  | { kicked: false; reason: 'already_running' | 'running_overdue'; pid: unknown; startedAt: unknown }
  | { kicked: false; reason: 'spawn_failed'; error: string }
  | { kicked: false; reason: 'stopped' }

interface BatchRequest {
  autonomyConfirmed: boolean
  /** When the pass began that wakes them, in milliseconds since the epoch. */
  askedAt: number
}

/** Never fails. */
export async function kickMemberOperateBatch(
  projectPath: string,
  { autonomyConfirmed, askedAt }: BatchRequest,
  host: ScriptHost,
): Promise<BatchStart> {
  if (await isStoppedSince(projectPath, askedAt)) return { kicked: false, reason: 'stopped' }
  const lockPath = lockPathOf(projectPath)
  const lock = await readLock(projectPath)
  if (await isOwnedBatchAlive(lock, projectPath, host.env)) {
    const isInTime = Date.now() - Date.parse(textOf(lock.startedAt)) < OVERDUE_MS
    const reason = isInTime ? 'already_running' : 'running_overdue'
    return { kicked: false, reason, pid: lock.pid, startedAt: lock.startedAt }
  }

  const words = host.scriptWords(BATCH, [
    ...[
      '--project',
      projectPath,
      '--execute',
      '--limit',
      String(MEMBERS),
      '--concurrency',
      '1',
      '--seek-work',
    ],
    ...[
      '--max-wall',
      String(SECONDS_PER_MEMBER),
      ...(autonomyConfirmed ? ['--confirm-autonomy-policy'] : []),
    ],
  ])
  try {
    const env = { MEMBER_OPERATE_TUSKEL_POST: host.env.MEMBER_OPERATE_TUSKEL_POST || '0' }
    const pid = await host.detach(words, { env })
    const started = { pid, startedAt: new Date().toISOString(), command: words.join(' ') }
    // Without the lock, each member's own lease still keeps it from running twice.
    const { process_identity, process_identity_utc } = await identityFields(pid)
    const identities = { processIdentity: process_identity, processIdentityUtc: process_identity_utc }
    // A stop that came during the start has found no batch to end.
    if (await isStoppedSince(projectPath, askedAt)) {
      endBatch(pid)
      return { kicked: false, reason: 'stopped' }
    }
    await writeJsonAtomic(lockPath, { ...started, ...identities }).catch(() => {})
    return { kicked: true, ...started, lockPath }
  } catch (error) {
    return { kicked: false, reason: 'spawn_failed', error: messageOf(error) }
  }
}

const lockPathOf = (projectPath: string) =>
  join(projectPath, '.nuvro/state/team-hub-member-operate.lock.json')

async function readLock(projectPath: string): Promise<Fields> {
  const read = await readJsonStrict(lockPathOf(projectPath))
  return recordOf(read.ok && read.json)
}

/** A stop that is still to come was noted by a clock that was ahead. */
export async function isStoppedSince(projectPath: string, time: number): Promise<boolean> {
  const stoppedAt = Date.parse(textOf((await readLock(projectPath)).stoppedAt))
  return stoppedAt >= time && stoppedAt <= Date.now()
}

export const hasMemberOperateBatch = async (projectPath: string): Promise<boolean> =>
  isOwnedBatchAlive(await readLock(projectPath), projectPath)

/** No further work begins, not even in a pass that is under way. Whoever is at work finishes. Never fails. */
export async function endMemberOperateBatch(projectPath: string): Promise<void> {
  const lock = await readLock(projectPath)
  if (await isOwnedBatchAlive(lock, projectPath)) endBatch(Number(lock.pid))
  const stopped = { ...lock, stoppedAt: new Date().toISOString() }
  await writeJsonAtomic(lockPathOf(projectPath), stopped).catch(() => {})
}

/** Each member's tick has a group of its own. */
const endBatch = (pid: number) => sendSignal(-pid, 'SIGTERM') || sendSignal(pid, 'SIGTERM')

async function isOwnedBatchAlive(
  lock: Fields,
  projectPath: string,
  env: NodeJS.ProcessEnv = {},
): Promise<boolean> {
  if (!isPidAlive(lock.pid)) return false
  // In isolation the system may refuse to tell, and no second batch is started on missing evidence.
  if (!(await processIdentity(lock.pid))) return env.NUVRO_BACKGROUND_CLI_ONLY === '1'
  const identity = firstText(lock, ['processIdentityUtc', 'processIdentity'])
  if (identity) return !(await isAnotherProcess(lock.pid, identity))
  const command = await processCommandLine(lock.pid)
  return command === trimmedTextOf(lock.command) && command.includes(BATCH) && command.includes(projectPath)
}
