import { useEffect, useId, useRef } from 'react'
import { KINDS, LENGTHS, type SessionPlan } from '../../../lib/apps/divuved/lengths'
import { KIND_TITLES } from '../../../lib/apps/divuved/wording'
import type { Divuved99Kind } from '../../../types'
import { Button } from '../../ui'
import './doors.css'
import { OrbPicker } from './OrbPicker'

export interface DoorsProps {
  open: Divuved99Kind | null
  acceptsStart: boolean
  onOpen(door: Divuved99Kind | null): void
  onStart(plan: SessionPlan): Promise<void>
}

const DESCRIPTIONS = { focus: 'Deep work', meditate: 'Breathe' }

export const Doors = (props: DoorsProps) => (
  <div className="apps-99-doors">
    {KINDS.map(kind => (
      <Door key={kind} kind={kind} {...props} />
    ))}
  </div>
)

function Door({ kind, open, acceptsStart, onOpen, onStart }: DoorsProps & { kind: Divuved99Kind }) {
  const panelId = useId()
  const door = useRef<HTMLDivElement>(null)
  const wasOpen = useRef(false)
  const isOpen = open === kind
  const title = KIND_TITLES[kind]

  // After opening, focuses the first length; after closing, the door.
  useEffect(() => {
    if (isOpen !== wasOpen.current) door.current?.querySelector<HTMLElement>('button:enabled')?.focus()
    wasOpen.current = isOpen
  }, [isOpen])

  return (
    <div ref={door} className="apps-99-door" data-kind={kind} hidden={open !== null && !isOpen}>
      <button
        type="button"
        aria-label={title}
        aria-controls={panelId}
        aria-expanded={isOpen}
        disabled={open !== null || !acceptsStart}
        onClick={() => onOpen(kind)}
      >
        {GLYPHS[kind]}
        <strong>{title}</strong>
        {/* Shown through CSS, as it is no part of the button's name. */}
        <span data-what={DESCRIPTIONS[kind]} />
      </button>
      {isOpen && (
        <fieldset id={panelId} onKeyDown={({ key }) => key === 'Escape' && onOpen(null)}>
          <legend>Choose your time</legend>
          {kind === 'meditate' ? (
            <OrbPicker onStart={minutes => onStart({ kind, minutes })} />
          ) : (
            <div className="apps-99-lengths">
              {LENGTHS.focus.map(({ minutes, label }) => (
                <button
                  key={minutes}
                  type="button"
                  aria-label={`${title} ${minutes} minutes`}
                  onClick={() => onStart({ kind, minutes })}
                >
                  <span>
                    <b>{minutes}</b> min
                  </span>
                  {label}
                </button>
              ))}
            </div>
          )}
          <Button look="quiet" onClick={() => onOpen(null)}>
            ← Back
          </Button>
        </fieldset>
      )}
    </div>
  )
}

const GLYPHS = {
  focus: (
    <svg viewBox="0 0 64 64" aria-hidden="true">
      <circle cx="32" cy="32" r="23" />
      <circle cx="32" cy="32" r="12" />
      <circle cx="32" cy="32" r="3" className="apps-99-dot" />
      <path d="M32 3v10M32 51v10M3 32h10M51 32h10" />
    </svg>
  ),
  meditate: (
    <svg viewBox="0 0 64 64" aria-hidden="true">
      <circle cx="32" cy="32" r="27" opacity="0.35" />
      <circle cx="32" cy="32" r="17" className="apps-99-dot apps-99-swell" />
    </svg>
  ),
}
