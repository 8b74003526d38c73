import { type KeyboardEvent, type PointerEvent, useRef, useState } from 'react'
import { asHeight, hasNote, POINTS, type Point, type Touch, withStroke } from './drawing'
import { SCALE } from './synthesiser'

export interface DrawingPadProps {
  points: Point[]
  isErasing: boolean
  isPlaying: boolean
  onChange: (points: Point[]) => void
}

const DEGREE = 1 / (SCALE.length - 1)
const inBar = (at: number) => Math.min(POINTS - 1, Math.max(0, at))

/** Time runs to the right, pitch upwards. The arrow keys draw too, and Backspace inserts a rest. */
export function DrawingPad({ points, isErasing, isPlaying, onChange }: DrawingPadProps) {
  const lastTouch = useRef<Touch>(undefined)
  const [cursor, setCursor] = useState(0)

  function stroke(to: Touch, from = to): void {
    onChange(withStroke(points, from, to))
    setCursor(to.at)
  }

  function draw({ clientX, clientY, currentTarget }: PointerEvent): void {
    const { left, top, width, height } = currentTarget.firstElementChild!.getBoundingClientRect()
    const at = inBar(Math.floor(((clientX - left) / width) * POINTS))
    const touch = { at, height: isErasing ? null : asHeight((clientY - top) / height) }
    stroke(touch, lastTouch.current)
    lastTouch.current = touch
  }

  function drawWithKeys(event: KeyboardEvent): void {
    const height = points[cursor] ?? points[cursor - 1] ?? 0.5
    if (event.key === 'ArrowLeft') setCursor(inBar(cursor - 1))
    else if (event.key === 'ArrowRight') setCursor(inBar(cursor + 1))
    else if (event.key === 'ArrowUp') stroke({ at: cursor, height: height - DEGREE })
    else if (event.key === 'ArrowDown') stroke({ at: cursor, height: height + DEGREE })
    else if (event.key === 'Backspace') stroke({ at: cursor, height: null })
    else return
    event.preventDefault()
  }

  const line = pathOf(points)
  return (
    <div
      className="apps-studio-pad"
      role="application"
      aria-label="Drawing. Left and right move along the bar, up and down set the note, Backspace makes a rest."
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it is drawn on with the keys
      tabIndex={0}
      onKeyDown={drawWithKeys}
      onPointerDown={event => {
        if (event.button !== 0) return
        event.currentTarget.setPointerCapture(event.pointerId)
        lastTouch.current = undefined
        draw(event)
      }}
      onPointerMove={event => event.currentTarget.hasPointerCapture(event.pointerId) && draw(event)}
    >
      <svg viewBox={`0 0 ${POINTS} 1`} preserveAspectRatio="none" aria-hidden="true">
        <path data-part="scale" d={SCALE.map((_, at) => `M0 ${at * DEGREE}H${POINTS}`).join('')} />
        <path data-part="beats" d="M16 0v1M32 0v1M48 0v1" />
        <rect data-part="cursor" x={cursor} width={1} height={1} />
        <path data-part="glow" d={line} />
        <path data-part="line" d={line} />
        {isPlaying && <path data-part="playhead" d="M0 0v1" />}
      </svg>
      {!hasNote(points) && <span>Draw a line. Higher is higher, and a gap is a rest.</span>}
    </div>
  )
}

/** Passes through the middle of each point, and extends to the edges of a run of notes. */
function pathOf(points: Point[]): string {
  const isRest = (at: number) => (points[at] ?? null) === null
  const pieces = points.map((height, at) => {
    if (height === null) return ''
    const start = isRest(at - 1) ? `M${at} ${height}` : ''
    return `${start}L${at + 0.5} ${height}${isRest(at + 1) ? 'h.5' : ''}`
  })
  return pieces.join('')
}
