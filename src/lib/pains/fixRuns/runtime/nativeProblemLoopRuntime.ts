/** The application's fix runs. Those of one repository are queued; different repositories run in parallel. */
import { randomUUID } from 'node:crypto'
import type { NativeProblemRun, Outcome } from '../../../../types'
import { refuse } from '../../../base/answers'
import { createKeyedQueue } from '../../../base/async/keyedQueue'
import { MINUTE_MS } from '../../../base/durations'
import { messageOf } from '../../../base/errors'
import { processIdentity } from '../../../base/process/processIdentity'
import { newestFirst, type Progress, publicRun, type RunRecord, type RunRequest } from '../job'
import { hasEnded } from '../stages'
import { createRunFiles } from './runFiles'
import { terminateTree } from './terminateTree'
import { runWorker } from './workerProcess'

export const LONGEST_THREAD_ID = 200
const LONGEST_PROBLEM = 8000

const STOPPED: Progress = {
  stage: 'stopped',
  message: 'Stopped. Retained work has not been approved for landing.',
}
const STOPPED_WHILE_LANDING: Progress = {
  stage: 'blocked',
  message:
    'Stopped during landing. Check main before retrying because publication may already have completed.',
}

export interface RuntimeOptions {
  stateDir: string
  workerPath: string
  /** The program that runs the worker. */
  command?: string
  /** Added to our own environment. */
  env?: NodeJS.ProcessEnv
  /** The limit for one attempt. */
  timeoutMs?: number
  /** Called for every save. */
  emit?: (run: NativeProblemRun) => void
}

export type NativeProblemLoopRuntime = ReturnType<typeof createNativeProblemLoopRuntime>

type RunAnswer = Promise<Outcome<{ run: NativeProblemRun }>>

export function createNativeProblemLoopRuntime({
  stateDir,
  workerPath,
  command = process.execPath,
  env = {},
  timeoutMs = 25 * MINUTE_MS,
  emit = () => {},
}: RuntimeOptions) {
  const files = createRunFiles(stateDir, emit)
  const runs = new Map<string, RunRecord>()
  const inLane = createKeyedQueue()
  const inLanes = new Set<Promise<void>>()
  let isClosing = false
  let ownStart: Promise<string | null> | undefined

  const ready = files.recover(workerPath).then(saved => {
    for (const run of saved) runs.set(run.runId, run)
  })
  // Every operation reports this failure.
  ready.catch(() => {})

  async function start(request: RunRequest): RunAnswer {
    await ready
    ownStart ??= processIdentity(process.pid)
    const ownerStart = (await ownStart) ?? undefined
    const { sourceThreadId, problem, projectPath, kind } = request
    if (isClosing) return refuse('Nuvro is closing. The fix was not started.')
    const isBounded = sourceThreadId.length <= LONGEST_THREAD_ID && problem.length <= LONGEST_PROBLEM
    if (!sourceThreadId || !problem.trim() || !isBounded)
      return refuse('A conversation and a bounded problem description are required.')
    const same = openRuns().find(run => isSameProblem(run, request))
    if (same) return { ok: true, run: publicRun(same) }

    const id = randomUUID()
    const run: RunRecord = {
      ...request,
      ownerPid: process.pid,
      ownerStart,
      problem: problem.trim(),
      runId: `problem-${id}`,
      stage: 'queued',
      message: 'Queued for an isolated fix.',
      ...(kind === 'app' && { appSlug: `app-${id}` }),
    }
    runs.set(run.runId, run)
    const saved = files.save(run)
    const turn = inLane(projectPath, () =>
      saved.then(
        () => work(run),
        () => {},
      ),
    )
    inLanes.add(turn)
    void turn.then(() => inLanes.delete(turn))
    try {
      await saved
    } catch (error) {
      // The person sees a failure, so the run must neither start nor block their next try.
      runs.delete(run.runId)
      throw error
    }
    // Lets a free queue start the run before its state is returned.
    await new Promise(setImmediate)
    return { ok: true, run: publicRun(run) }
  }

  /** Never fails. */
  async function work(run: RunRecord): Promise<void> {
    try {
      if (isClosing) return
      await files.save(run, () => ({ stage: 'building', message: 'Preparing the isolated fix.' }))
      if (!isClosing && !hasEnded(run)) await runWorker(run, files, { command, workerPath, env, timeoutMs })
    } catch (error) {
      await files.block(run, `The fix lane failed: ${messageOf(error)}`).catch(() => {})
      // Even if saving fails, the windows learn how the run ended.
      files.announce(run)
    }
  }

  async function stop(runId: string): RunAnswer {
    await ready
    const run = runs.get(runId)
    if (!run) return refuse('Fix run not found.')
    if (!hasEnded(run)) {
      await files.askToStop(run, 'operator stopped')
      // Another copy's worker sees the stop file, and that copy records the end.
      if (!isOurs(run)) return { ok: true, run: publicRun(run) }
      try {
        await files.save(run, () => (run.stage === 'landing' ? STOPPED_WHILE_LANDING : STOPPED))
      } finally {
        await terminateTree(run.pid)
      }
    }
    return { ok: true, run: publicRun(run) }
  }

  /** Reads other copies' runs again, as their progress isn't reported here, and such a copy may have quit. */
  async function lookAtOthers(): Promise<void> {
    await ready
    for (const run of runs.values())
      if (!isOurs(run) && !hasEnded(run)) runs.set(run.runId, await files.recoverOne(run.runId, workerPath))
  }

  const openRuns = () => [...runs.values()].filter(run => isOurs(run) && !hasEnded(run))

  return {
    ready,
    start,
    stop,

    async get(runId: string): Promise<NativeProblemRun | null> {
      await lookAtOthers()
      const run = runs.get(runId)
      return run ? publicRun(run) : null
    },

    /** A damaged record belongs to no known chat, so it is listed in all. */
    async list(sourceThreadId: string): Promise<{ ok: true; runs: NativeProblemRun[] }> {
      await lookAtOthers()
      const listed = [...runs.values()].filter(run => [sourceThreadId, ''].includes(run.sourceThreadId))
      return { ok: true, runs: listed.map(publicRun).sort(newestFirst) }
    },

    async shutdown(): Promise<void> {
      isClosing = true
      await ready
      await Promise.allSettled(openRuns().map(({ runId }) => stop(runId)))
      await Promise.all(inLanes)
    },
  }
}

/** A run read from the disk may belong to another copy of the application. */
const isOurs = ({ ownerPid }: RunRecord): boolean => ownerPid === process.pid

const isSameProblem = (one: RunRequest, other: RunRequest) =>
  one.projectPath === other.projectPath &&
  one.sourceThreadId === other.sourceThreadId &&
  one.problem.trim().toLowerCase() === other.problem.trim().toLowerCase()
