/** A process that works for a member: the tool's loop, or the operate script. */
import type { ChildProcessByStdio } from 'node:child_process'
import type { Readable } from 'node:stream'
import { spawnTied } from '../../base/process/tiedChild'

/** The operate script takes up to 15 seconds to stop its engine and write its receipt. */
const GRACE_MS = 20_000

/** What a run may take beside its engine's time: it prepares a checkout, and writes down how it went. */
export const AROUND_ENGINE_SECONDS = 600

export interface WorkerLaunch {
  command: string
  args: string[]
  env: NodeJS.ProcessEnv
  /** After this time, a process that hasn't kept to its own limit is stopped. */
  longestSeconds?: number
  graceMs?: number
}

export type Worker = ChildProcessByStdio<null, Readable, Readable>

/**
 * Throws what `spawn` throws; a program that is missing shows as the child's "error", followed by its "close". One that
 * hangs when it is told to end is ended with all that it has started: its member would be busy for good.
 */
export function spawnMemberWorker(
  root: string,
  { command, args, env, longestSeconds, graceMs = GRACE_MS }: WorkerLaunch,
): Worker {
  const { child, letFinish } = spawnTied(command, args, {
    cwd: root,
    env,
    stdio: ['ignore', 'pipe', 'pipe'],
    graceMs,
  })
  const kill = child.kill.bind(child)
  child.kill = signal => {
    // A second signal would cut off what the first has the script write down.
    if (child.killed || !kill(signal)) return child.killed
    letFinish()
    return true
  }
  if (longestSeconds) {
    const overdue = setTimeout(() => child.kill('SIGTERM'), longestSeconds * 1000).unref()
    child.once('close', () => clearTimeout(overdue))
  }
  return child as Worker
}
