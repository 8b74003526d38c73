import { useEffect, useState } from 'react'
import { formatElapsed, parseRunTimestamp } from '../../../ui/runElapsed'

/** Timers may fire a little early; just after the second the label is sure to change. */
const AFTER_SECOND_MS = 5

/** The present time. While it is active its component is drawn again after each whole second since `anchor`. */
export function useTickingNow(active: boolean, anchor?: number): number {
  const [tick, setTick] = useState(0)
  useEffect(() => {
    if (!active) return
    let timer: ReturnType<typeof setTimeout>
    const start = anchor !== undefined && Number.isFinite(anchor) ? anchor : Date.now()
    const schedule = () => {
      const passed = Math.max(0, Date.now() - start) % 1000
      timer = setTimeout(
        () => {
          setTick(Date.now())
          schedule()
        },
        1000 - passed + AFTER_SECOND_MS,
      )
    }
    schedule()
    return () => clearTimeout(timer)
  }, [active, anchor])
  return active ? Math.max(tick, Date.now()) : Date.now()
}

/** "42s" and counting; empty without a start. */
export function useElapsedLabel(start: unknown, enabled = true): string {
  const since = parseRunTimestamp(start)
  const isCounting = enabled && since !== undefined
  const now = useTickingNow(isCounting, since)
  return isCounting ? formatElapsed(now - since) : ''
}
