import { useEffect, useState } from 'react'
import type { Divuved99Kind } from '../../../types'
import { LavaOrbGraphic } from '../../orb/LavaOrbGraphic'
import { useIsPageVisible, useReducedMotion } from './pageConditions'
import { type Anchor, RING, sessionFrame } from './sessionFrame'

export function SessionClock({ kind, ...anchor }: Anchor & { kind: Divuved99Kind }) {
  const isCalm = useReducedMotion()
  const isVisible = useIsPageVisible()
  const [, redraw] = useState(0)
  const { leftMs, time, dashOffset, head, breath, orbScale } = sessionFrame(anchor, performance.now())

  useEffect(() => {
    if (anchor.paused || !isVisible || leftMs === 0) return
    // Only the breathing needs every frame: the ring moves less than a pixel per second.
    if (isCalm || kind === 'focus') {
      const timer = setTimeout(() => redraw(performance.now()), Math.ceil(leftMs % 1000) || 1000)
      return () => clearTimeout(timer)
    }
    const frame = requestAnimationFrame(redraw)
    return () => cancelAnimationFrame(frame)
  })

  // Rounded to visible steps, so that the ring needs no repaint in most frames.
  const circle = { cx: RING.centre, cy: RING.centre, r: RING.radius }
  return (
    <div className="apps-99-clock" data-paused={anchor.paused || undefined}>
      <svg viewBox="0 0 240 240" aria-hidden="true">
        <circle {...circle} className="apps-99-track" />
        <circle
          {...circle}
          className="apps-99-arc"
          pathLength={100}
          strokeDashoffset={dashOffset.toFixed(2)}
        />
        <circle cx={head.x.toFixed(1)} cy={head.y.toFixed(1)} r={5} className="apps-99-head" />
      </svg>
      {kind === 'meditate' && (
        <span className="apps-99-stage" style={{ scale: isCalm ? 1 : orbScale }}>
          <LavaOrbGraphic />
        </span>
      )}
      <span role="timer">{time}</span>
      {anchor.paused ? <b>Paused</b> : kind === 'meditate' && <em>{breath}</em>}
    </div>
  )
}
