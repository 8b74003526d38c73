/** One engine process from its start to its end: fed, read within bounds, held to a wall clock, and stopped. */
import { once } from 'node:events'
import { within } from '../../base/async/within'
import { codeOf, messageOf } from '../../base/errors'
import { readWorkerLines } from '../../base/process/readWorkerLines'
import { spawnTied } from '../../base/process/tiedChild'
import type { ActiveWorker } from './activeWorker'
import { appendCapped, LONGEST_STDERR } from './lane'

const HARD_KILL_MS = 5000
/** A program that has left the engine's family may hold its output open for ever. */
const LAST_OUTPUT_MS = 1000
const EXIT_AFTER_SIGTERM = 143

export const STOPPED_BEFORE_START = 'stopped before it started'

export interface WorkerLaunch {
  command: string
  args: string[]
  cwd: string
  env: NodeJS.ProcessEnv
  input?: string
  maxWallSeconds: number
  worker: ActiveWorker
  onStdoutLine(line: string): void
  onOversize?(): void
}

export interface RunOutcome {
  ok: boolean
  status: number | null
  signal: string | null
  timed_out: boolean
  stopped_early: boolean
  start_failed?: true
  elapsed_seconds: number
  error: string | null
  startedAt: string
  finishedAt: string
  stdout: string
  stderr: string
}

type Ending = Pick<RunOutcome, 'status' | 'signal' | 'timed_out' | 'stdout' | 'stderr'>

/** Never rejects. When it answers, whatever the engine has started has gone too. */
export async function spawnProcessWithLineProgress(launch: WorkerLaunch): Promise<RunOutcome> {
  const start = new Date()
  const times = () => ({
    elapsed_seconds: Math.max(0, Math.round((Date.now() - start.getTime()) / 1000)),
    startedAt: start.toISOString(),
    finishedAt: new Date().toISOString(),
  })
  const neverRan = (error: string, stopped_early: boolean): RunOutcome => ({
    ...{ ok: false, status: 1, signal: null, timed_out: false, stopped_early, start_failed: true },
    ...{ error, ...times(), stdout: '', stderr: '' },
  })
  if (launch.worker.isStopped()) return neverRan(STOPPED_BEFORE_START, true)
  try {
    const ending = await runToEnd(launch)
    const time = times()
    return { ...ending, ...judge(ending, launch, time.elapsed_seconds), ...time }
  } catch (error) {
    return neverRan(messageOf(error), false)
  }
}

/** Fails when the program can't be started. */
async function runToEnd(launch: WorkerLaunch): Promise<Ending> {
  const { command, args, cwd, env, input, maxWallSeconds, worker } = launch
  const { child, end } = spawnTied(command, args, { cwd, env, stdio: 'pipe' })
  if (!child.pid) throw (await once(child, 'error'))[0]

  const ending: Ending = { status: null, signal: null, timed_out: false, stdout: '', stderr: '' }
  const exited = new Promise(resolve => child.once('exit', resolve))
  const closed = new Promise(resolve => child.once('close', resolve))
  // A signal that can't be delivered changes nothing.
  child.on('error', () => {})

  function stop(): void {
    if (!child.killed && child.kill('SIGTERM')) setTimeout(() => child.kill('SIGKILL'), HARD_KILL_MS).unref()
  }
  const release = worker.hold(stop)
  const wall = setTimeout(() => {
    ending.timed_out = true
    stop()
  }, maxWallSeconds * 1000)

  readWorkerLines(child.stdout!, launch.onStdoutLine, launch.onOversize)
  child.stdout!.on('data', (text: string) => {
    ending.stdout = appendCapped(ending.stdout, text)
  })
  child.stderr!.setEncoding('utf8').on('data', (text: string) => {
    ending.stderr = appendCapped(ending.stderr, text, LONGEST_STDERR)
  })
  // A program that ends before it has read its prompt tells why itself.
  child.stdin!.on('error', error => codeOf(error) !== 'EPIPE' && stop())
  child.stdin!.end(input)

  await exited
  clearTimeout(wall)
  await end()
  await within(LAST_OUTPUT_MS, closed)
  child.stdout!.destroy()
  child.stderr!.destroy()
  release()
  return { ...ending, status: child.exitCode, signal: child.signalCode }
}

/**
 * An engine may catch the signal and choose its own status, even 0, or need a kill: only we know that its time was up, or
 * that it was stopped.
 */
function judge(
  { status, signal, timed_out }: Ending,
  { maxWallSeconds, worker }: WorkerLaunch,
  elapsedSeconds: number,
) {
  const failed = (error: string, stopped_early = false) => ({ ok: false, stopped_early, error })
  if (timed_out) return failed(`killed after ${maxWallSeconds}s wall clock (exit ${status ?? 'unknown'})`)
  if (status === 0) return { ok: true, stopped_early: false, error: null }
  if (!worker.isStopped() && signal !== 'SIGTERM' && status !== EXIT_AFTER_SIGTERM)
    return failed(`exited ${status ?? 'unknown'}`)
  const cause = signal ? `signal ${signal}` : `exit ${status}`
  return failed(`stopped early after ${elapsedSeconds}s (${cause})`, true)
}
