/** The running session's appearance at a given moment. */
import { formatRemaining } from '../../../lib/apps/divuved/wording'
import { MINUTE_MS } from '../../../lib/base/durations'

export const RING = { centre: 120, radius: 112 }

const BREATH = { inSeconds: 4, outSeconds: 6, smallest: 0.86 }

export interface Anchor {
  minutes: number
  remainingMs: number
  paused: boolean
  arrivedAt: number
}

export function sessionFrame({ minutes, remainingMs, paused, arrivedAt }: Anchor, now: number) {
  const fullMs = minutes * MINUTE_MS
  const leftMs = Math.max(0, remainingMs - (paused ? 0 : now - arrivedAt))
  const fraction = Math.min(1, leftMs / fullMs)
  const angle = -Math.PI / 2 + fraction * 2 * Math.PI
  return {
    leftMs,
    time: formatRemaining(leftMs),
    dashOffset: 100 * (1 - fraction),
    head: { x: RING.centre + RING.radius * Math.cos(angle), y: RING.centre + RING.radius * Math.sin(angle) },
    ...breathAt(Math.max(0, fullMs - leftMs) / 1000),
  }
}

function breathAt(seconds: number) {
  const { inSeconds, outSeconds, smallest } = BREATH
  const inCycle = seconds % (inSeconds + outSeconds)
  const isIn = inCycle < inSeconds
  const filled = isIn ? eased(inCycle / inSeconds) : 1 - eased((inCycle - inSeconds) / outSeconds)
  return { breath: isIn ? 'In' : 'Out', orbScale: smallest + (1 - smallest) * filled }
}

const eased = (x: number) => 0.5 - 0.5 * Math.cos(Math.PI * x)
