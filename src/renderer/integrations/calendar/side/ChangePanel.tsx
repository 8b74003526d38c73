import { useEffect, useRef } from 'react'
import type { RepeatScope } from '../../../../lib/integrations/calendar/calendarRecurrence'
import { Button } from '../../../ui'
import type { EventChoice } from '../model/calendarState'
import { timesProblem } from '../model/eventForm'
import { TimeFields } from './TimeFields'

const SCOPES: [RepeatScope, string][] = [
  ['occurrence', 'Only this one'],
  ['series', 'The whole series'],
]

interface ChangePanelProps {
  choice: EventChoice
  repeats: boolean
  /** An agent in the calendar's chat makes the change, not the calendar itself. */
  isLeftToChat: boolean
  isWorking: boolean
  /** Undefined cancels the change. */
  onChange: (choice: EventChoice | undefined) => void
  /** Lets the agent find the new time. */
  onLeaveTime: () => void
  onConfirm: () => void
}

export function ChangePanel({
  choice,
  repeats,
  isLeftToChat,
  isWorking,
  onChange,
  onLeaveTime,
  onConfirm,
}: ChangePanelProps) {
  const isCancel = choice.kind === 'cancel'
  const form = useRef<HTMLFormElement>(null)
  // Takes the focus, as the button that opened the panel is gone. Not on a choice, where Enter would cancel the event.
  const first = isCancel ? 'button' : 'input'
  useEffect(() => form.current?.querySelector<HTMLElement>(first)?.focus(), [first])
  return (
    <form
      ref={form}
      onSubmit={event => {
        event.preventDefault()
        onConfirm()
      }}
    >
      <h3>{isCancel ? 'Cancel this event?' : 'Move it to'}</h3>
      {!isCancel && <TimeFields times={choice} onChange={times => onChange({ ...choice, ...times })} />}
      {repeats && !isCancel && <small>Only this one moves. The rest of the series stays.</small>}
      {isLeftToChat && (
        <small>
          {isCancel
            ? 'An agent in your chat removes it from your calendar. It can’t be brought back.'
            : 'An agent in your chat moves it in your calendar.'}
        </small>
      )}
      {isLeftToChat && !isCancel && <Button onClick={onLeaveTime}>Have it propose a time</Button>}
      {repeats && isCancel && (
        <div role="radiogroup" aria-label="Which events">
          {SCOPES.map(([scope, label]) => (
            <label key={scope}>
              <input
                type="radio"
                name="scope"
                checked={choice.scope === scope}
                onChange={() => onChange({ ...choice, scope })}
              />
              {label}
            </label>
          ))}
        </div>
      )}
      <footer>
        <Button look="quiet" onClick={() => onChange(undefined)}>
          Keep it
        </Button>
        <Button
          type="submit"
          look={isCancel ? 'danger' : 'primary'}
          busy={isWorking}
          disabled={!isCancel && timesProblem(choice) !== ''}
        >
          {isCancel ? (choice.scope === 'series' ? 'Cancel series' : 'Cancel event') : 'Move event'}
        </Button>
      </footer>
    </form>
  )
}
