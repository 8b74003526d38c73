/**
 * What serves each chat turn, so that a stop ends exactly the right piece of work. The lanes enter their turns and
 * take them out again; the prune clears up after a lane that never did.
 */

import { ignoreFailure } from '../../base/async/outcomes'
import { MINUTE_MS } from '../../base/durations'
import type { RunningWork } from './runningWork'

const TRACKING_TTL_MS = 30 * MINUTE_MS
const PRUNE_INTERVAL_MS = 60_000

/** What serves a turn. Each kind can be ended and tells by itself whether it has ended. */
export type TurnHandle = ClosableHandle | ChildHandle

/** An outgoing HTTP request, or what a lane makes to look like one. */
interface ClosableHandle {
  destroy(): unknown
  readonly closed: boolean
}

interface ChildHandle {
  kill(signal: 'SIGTERM'): unknown
  readonly exitCode: number | null
  readonly signalCode: string | null
}

/** A turn of the cloud engine. */
export interface Nuvro2Turn {
  startedAt?: number
  /** Writes its receipt, closes its meter and tells its window. */
  stop?(): void
}

export interface StartedTurns {
  turnStartByRequest: ReadonlyMap<string, { startedAt: number }>
  markTurnEnd(requestId: string, outcome: { ok: false; status: 'tracking_expired' }): void
}

export interface RequestRegistryNeeds {
  runningWork: RunningWork
  /** The tracker of started turns. It is made later and uses this registry. */
  startedTurns?: () => StartedTurns
  /** Takes down the stop bar and the stop key of a turn that worked with the screen. */
  endComputerUseTurn?: (requestId: string) => void
  now?: () => number
}

export type RequestRegistry = ReturnType<typeof createRequestRegistry>

export function createRequestRegistry({
  runningWork,
  startedTurns,
  endComputerUseTurn,
  now = Date.now,
}: RequestRegistryNeeds) {
  const activeRequests = new Map<string, TurnHandle>()
  const activeRequestStartedAt = new Map<string, number>()
  /** Turns whose stop was asked for and that their lane hasn't seen yet. */
  const abortedRequests = new Set<string>()
  const activeNuvro2Turns = new Map<string, Nuvro2Turn>()
  /** Each hears of every handle that has just been told to end. */
  const stopWitnesses: ((handle: TurnHandle) => void)[] = []
  let prunedAt = 0
  let idleBefore = new Set<string>()

  runningWork.enter('activeRequests', {
    serves(requestId) {
      const handle = activeRequests.get(requestId)
      return !!handle && !hasEnded(handle)
    },
    end() {
      for (const requestId of activeRequests.keys()) endActiveRequest(requestId)
    },
  })

  function trackActiveRequest<Handle extends TurnHandle>(requestId: string, handle: Handle): Handle {
    if (!requestId) return handle
    if (abortedRequests.has(requestId)) {
      stop(handle)
      return handle
    }
    activeRequests.set(requestId, handle)
    activeRequestStartedAt.set(requestId, now())
    pruneActiveTracking()
    return handle
  }

  function clearActiveRequest(requestId: string): void {
    activeRequests.delete(requestId)
    activeRequestStartedAt.delete(requestId)
  }

  /** Ends the work behind the turn, politely where it is a process. */
  function endActiveRequest(requestId: string): void {
    const handle = activeRequests.get(requestId)
    clearActiveRequest(requestId)
    if (handle) stop(handle)
  }

  function stop(handle: TurnHandle): void {
    ignoreFailure(() => endHandle(handle))
    for (const witness of stopWitnesses) witness(handle)
  }

  function clearNuvro2Turn(requestId: string): void {
    if (!requestId) return
    activeNuvro2Turns.delete(requestId)
    endComputerUseTurn?.(requestId)
  }

  /**
   * Forgets turns that began over 30 minutes ago and that nothing works on any more. A turn must be found idle
   * twice, so that a lane whose work has just ended can still tell the outcome itself.
   */
  function pruneActiveTracking(force = false): void {
    if (!force && now() - prunedAt < PRUNE_INTERVAL_MS) return
    prunedAt = now()
    const idle = new Set<string>()
    for (const [requestId, startedAt] of startTimes()) {
      if (now() - startedAt > TRACKING_TTL_MS && !runningWork.serves(requestId)) idle.add(requestId)
    }
    for (const requestId of idle) if (idleBefore.has(requestId)) forget(requestId)
    idleBefore = idle
  }

  function* startTimes(): Iterable<[requestId: string, startedAt: number]> {
    yield* activeRequestStartedAt
    for (const [requestId, { startedAt }] of activeNuvro2Turns) if (startedAt) yield [requestId, startedAt]
    for (const [requestId, { startedAt }] of startedTurns?.().turnStartByRequest ?? [])
      yield [requestId, startedAt]
  }

  function forget(requestId: string): void {
    clearActiveRequest(requestId)
    abortedRequests.delete(requestId)
    if (activeNuvro2Turns.has(requestId)) clearNuvro2Turn(requestId)
    startedTurns?.().markTurnEnd(requestId, { ok: false, status: 'tracking_expired' })
  }

  return {
    activeRequests,
    activeRequestStartedAt,
    abortedRequests,
    activeNuvro2Turns,
    stopWitnesses,
    trackActiveRequest,
    clearActiveRequest,
    endActiveRequest,
    clearNuvro2Turn,
    pruneActiveTracking,

    /** Prunes every minute until the returned function is called; doesn't keep the process alive. */
    startPruning(): () => void {
      const timer = setInterval(pruneActiveTracking, PRUNE_INTERVAL_MS, true).unref()
      return () => clearInterval(timer)
    },
  }
}

const hasEnded = (handle: TurnHandle): boolean =>
  'destroy' in handle ? handle.closed : handle.exitCode !== null || handle.signalCode !== null

const endHandle = (handle: TurnHandle): unknown =>
  'destroy' in handle ? handle.destroy() : handle.kill('SIGTERM')
