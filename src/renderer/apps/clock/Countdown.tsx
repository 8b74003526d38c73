import { type ReactNode, useEffect, useReducer } from 'react'
import type { ClockRun } from '../../../types'
import { countdownText, remainingMs } from './clockTexts'

/** A ring that empties around the remaining time. */
export function Countdown({
  run,
  fullMs,
  children,
}: {
  run: ClockRun
  fullMs: number
  children?: ReactNode
}) {
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  const leftMs = remainingMs(run, Date.now())

  // Redraws exactly when the next second begins, so that none is skipped or repeated.
  useEffect(() => {
    if (run.status !== 'running' || leftMs === 0) return
    const timer = setTimeout(redraw, leftMs % 1000 || 1000)
    return () => clearTimeout(timer)
  })

  return (
    <div className="apps-clock-ring" data-status={run.status}>
      <svg viewBox="0 0 100 100" aria-hidden="true">
        <circle cx="50" cy="50" r="47" />
        {leftMs > 0 && (
          <circle
            cx="50"
            cy="50"
            r="47"
            pathLength={100}
            strokeDashoffset={100 - 100 * Math.min(1, leftMs / fullMs)}
          />
        )}
      </svg>
      <span role="timer">{countdownText(leftMs)}</span>
      {children}
    </div>
  )
}
