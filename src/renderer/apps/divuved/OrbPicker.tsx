import { type CSSProperties, useEffect, useState } from 'react'
import { LENGTHS } from '../../../lib/apps/divuved/lengths'
import { sum } from '../../../lib/base/statistics'
import { LavaOrbGraphic } from '../../orb/LavaOrbGraphic'
import { useStableCallback } from '../../ui'
import './orbPicker.css'
import { useReducedMotion } from './pageConditions'

const SIZES = [56, 76, 96]
const GAP = 28
const STAGE_SIZE = 200

/** The chosen orb moves to the middle before its session starts. Leaving during that time starts nothing. */
export function OrbPicker({ onStart }: { onStart(minutes: number): Promise<void> }) {
  const [chosen, setChosen] = useState<number>()
  const glideMs = useReducedMotion() ? 200 : 450
  const start = useStableCallback(onStart)

  useEffect(() => {
    if (chosen === undefined) return
    const timer = setTimeout(() => start(chosen).finally(() => setChosen(undefined)), glideMs)
    return () => clearTimeout(timer)
  }, [chosen, glideMs, start])

  return (
    <div className="apps-99-orbs" style={{ gap: GAP }} data-choosing={chosen !== undefined || undefined}>
      {LENGTHS.meditate.map(({ minutes, label }, index) => (
        <button
          key={minutes}
          type="button"
          style={orbStyle(index)}
          aria-label={`${minutes} minutes, ${label}`}
          aria-pressed={chosen === minutes}
          disabled={chosen !== undefined && chosen !== minutes}
          onClick={() => setChosen(minutes)}
        >
          <i>
            <LavaOrbGraphic />
          </i>
          <b>{minutes}</b>
          <span>{label}</span>
        </button>
      ))}
    </div>
  )
}

function orbStyle(index: number) {
  const size = SIZES[index]!
  const rowWidth = sum(SIZES) + GAP * (SIZES.length - 1)
  const centre = sum(SIZES.slice(0, index)) + GAP * index + size / 2
  return {
    width: size,
    '--scale': size / STAGE_SIZE,
    '--shift': `${rowWidth / 2 - centre}px`,
  } as CSSProperties
}
