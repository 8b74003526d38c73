/**
 * Once a day, while nobody listens, the judge is tuned from the person's taps. This decides whether a run may begin, lets
 * one run at a time across processes, and has it give way to a listening session.
 */
import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { HOUR_MS } from '../../base/durations'
import { holderHasDied, type Lock, type LockOptions, withLock } from '../../base/files/lock'
import { nightDateKey } from '../service/day/dayFolder'
import type { DayOutcome } from './dayOutcome'
import { createProgressCard } from './progressCard'
import { type AmbientDailyNeeds, Deferred, type Run } from './run'

const EARLIEST_HOUR = 4
const LOCK_STALE_MS = 3 * HOUR_MS
const WAIT_SLICE_MS = 60_000
const DEFERRED = { status: 'deferred' } as const

export type DailyOutcome = DayOutcome | typeof DEFERRED

export interface AmbientDaily {
  /** A call during a run joins it. Fails when its files can't be written. */
  maybeRun(): Promise<DailyOutcome>
  /** Called before a session starts. Settles once no run is under way and the card's line is read; never fails. */
  pause(): Promise<void>
  resume(): void
  cardLine(date?: string | null, sessionAt?: string | null): string
}

export function createAmbientDaily(needs: AmbientDailyNeeds): AmbientDaily {
  const { root, learning, judge, wordings, noiseScore, isActive, now = Date.now, sleep = nap } = needs
  const card = createProgressCard(root)
  let paused = new AbortController()
  let inFlight: Promise<DailyOutcome> | undefined

  const isBusy = () => paused.signal.aborted || isActive()

  async function runIfFree(): Promise<DailyOutcome> {
    if (new Date(now()).getHours() < EARLIEST_HOUR || isBusy()) return DEFERRED
    const options: LockOptions = {
      record: { pid: process.pid, token: randomBytes(12).toString('hex') },
      isStale: holder => holderHasDied(holder) || holder.ageMs > LOCK_STALE_MS,
    }
    const held = await withLock(join(root, 'daily-run.lock'), options, runHolding)
    await card.load()
    return held.acquired ? held.value : DEFERRED
  }

  async function runHolding(lock: Lock): Promise<DailyOutcome> {
    let isHeld = true
    // A run can outlast the time after which a lock counts as stale. A failed renewal is retried.
    const renewal = setInterval(async () => (isHeld = await lock.renew().catch(() => isHeld)), WAIT_SLICE_MS)
    renewal.unref()

    function giveWay(): void {
      if (isBusy() || !isHeld) throw new Deferred()
    }

    async function wait(ms: number): Promise<void> {
      for (let left = ms; left > 0; left -= WAIT_SLICE_MS) {
        await sleep(Math.min(left, WAIT_SLICE_MS), paused.signal)
        giveWay()
      }
    }

    try {
      const date = nightDateKey(now())
      const { signal } = paused
      const run: Run = { root, learning, judge, wordings, noiseScore, date, now, giveWay, wait, signal }
      return await (await import('./dayOutcome')).decideDay(run)
    } catch (error) {
      if (error instanceof Deferred) return DEFERRED
      throw error
    } finally {
      clearInterval(renewal)
    }
  }

  return {
    maybeRun: () => (inFlight ??= runIfFree().finally(() => (inFlight = undefined))),
    async pause() {
      paused.abort()
      await Promise.allSettled([inFlight])
      await card.load()
    },
    resume() {
      if (paused.signal.aborted) paused = new AbortController()
    },
    cardLine: card.cardLine,
  }
}

const nap = (ms: number, signal: AbortSignal) => delay(ms, undefined, { signal, ref: false }).catch(() => {})
