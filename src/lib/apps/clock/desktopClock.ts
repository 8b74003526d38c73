/**
 * Rings alarms and timers even without a window. Ends are saved before they are reported, so nothing rings twice. What
 * was due while the application was closed or the computer asleep counts as missed and doesn't ring.
 */
import { randomUUID } from 'node:crypto'
import type { ClockResult, ClockState } from '../../../types'
import { refuse } from '../../base/answers'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { changeClock } from './changeClock'
import { loadClock, saveClock } from './clockFile'
import { advanceClock, ClockInputError, type ClockNotice, nextDeadline } from './clockState'

/** Timers ignore changes of the wall clock, so it is checked at least this often. */
const MAX_CHECK_MS = 30_000
const RETRY_MS = 5000

export interface DesktopClockNeeds {
  file: string
  notify(notice: ClockNotice): void
  now?: () => number
  /** Returns the function that cancels it. */
  after?: (ms: number, work: () => Promise<unknown>) => () => void
}

export function createDesktopClock({
  file,
  notify,
  now = Date.now,
  after = inBackground,
}: DesktopClockNeeds) {
  const inTurn = createKeyedQueue()
  let state: ClockState | undefined
  let missedThrough: number | undefined
  let isSuspended = false
  let isClosed = false
  let disarm = () => {}

  const request = (payload: unknown): Promise<ClockResult> => inTurn(file, () => answer(payload))
  const read = () => request({ op: 'read' })

  return {
    request,
    suspend(): void {
      isSuspended = true
      disarm()
    },
    resume(): Promise<ClockResult> {
      isSuspended = false
      missedThrough = now()
      return read()
    },
    close(): void {
      isClosed = true
      disarm()
    },
  }

  async function answer(payload: unknown): Promise<ClockResult> {
    if (isClosed) return refuse('Clock is closed.')
    try {
      state ??= await load()
      const time = now()
      if (!isSuspended) await endWhatIsDue(state, time)
      await keep(changeClock(state, payload, time, randomUUID))
      arm()
      return { ok: true, state }
    } catch (error) {
      const isRefusal = error instanceof ClockInputError
      arm(isRefusal ? undefined : RETRY_MS)
      return refuse(isRefusal ? error.message : 'Clock could not read or save its data. Try again.')
    }
  }

  async function load(): Promise<ClockState> {
    const loaded = await loadClock(file)
    missedThrough = Math.max(missedThrough ?? 0, now())
    return loaded
  }

  async function endWhatIsDue(current: ClockState, time: number): Promise<void> {
    const through = missedThrough
    const awake = through === undefined ? current : advanceClock(current, through, true).state
    const { state: advanced, notices } = advanceClock(awake, time)
    await keep(advanced)
    if (missedThrough === through) missedThrough = undefined
    if (isClosed || isSuspended) return
    for (const notice of notices) {
      try {
        notify(notice)
      } catch {
        // If this fails, the screen still shows the end.
      }
    }
  }

  async function keep(next: ClockState): Promise<void> {
    if (next === state) return
    await saveClock(file, next)
    state = next
  }

  function arm(retryMs?: number): void {
    disarm()
    const deadline = state ? nextDeadline(state) : null
    if (isClosed || isSuspended || deadline === null) return
    disarm = after(retryMs ?? Math.min(Math.max(deadline - now(), 1), MAX_CHECK_MS), read)
  }
}

function inBackground(ms: number, work: () => unknown): () => void {
  const timer = setTimeout(work, ms).unref()
  return () => clearTimeout(timer)
}
