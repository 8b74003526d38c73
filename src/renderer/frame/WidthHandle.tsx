import { type KeyboardEvent, type PointerEvent, useState } from 'react'
import { followPointer } from './sidebar/followPointer'

const KEY_STEPS: Readonly<Record<string, number>> = { ArrowLeft: -16, ArrowRight: 16 }

export interface WidthHandleProps {
  label: string
  className: string
  width: number
  /** 1 where its holder grows to the right, -1 to the left. */
  outwards: () => number
  onChange: (width: number) => void
}

/** An edge that is dragged, or moved with the arrows. */
export function WidthHandle({ label, className, width, outwards, onChange }: WidthHandleProps) {
  const [isResizing, setResizing] = useState(false)

  function resize(press: PointerEvent): void {
    press.preventDefault()
    // Or a frame under the pointer would swallow its moves.
    press.currentTarget.setPointerCapture(press.pointerId)
    setResizing(true)
    followPointer(
      ({ clientX }) => onChange(width + (clientX - press.clientX) * outwards()),
      () => setResizing(false),
    )
  }

  function resizeByKey({ key }: KeyboardEvent): void {
    if (KEY_STEPS[key]) onChange(width + KEY_STEPS[key] * outwards())
  }

  return (
    <hr
      className={`frame-width-handle ${className}`}
      aria-label={label}
      aria-orientation="vertical"
      aria-valuenow={width}
      data-resizing={isResizing || undefined}
      tabIndex={0}
      onPointerDown={resize}
      onKeyDown={resizeByKey}
    />
  )
}
