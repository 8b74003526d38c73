import { useReducer } from 'react'
import { Button } from '../Button'
import { TextField } from '../TextField'
import { CardFrame, type FrameProps } from './CardFrame'
import { emptyStartState, firstState } from './emptyStartState'
import './emptyStart.css'
import { Facts } from './Facts'
import { outcomeOf } from './outcomeOf'
import { StateDot } from './Status'

export interface EmptyStartProps extends FrameProps {
  headline: string
  body: string
  placeholder?: string
  startLabel?: string
  hint?: string
  examples?: string[]
  againLabel?: string
  startedBody?: string
  startFailedBody?: string
  /** Has to answer, and not with false, to count as started. */
  onStart: (request: string) => unknown
}

/** Nothing is here yet: the person says what they want done, and it starts. */
export function EmptyStart({
  headline,
  body,
  placeholder = 'Type what you want done',
  startLabel = 'Start',
  hint,
  examples = [],
  againLabel = 'Add another',
  startedBody = 'Nuvro picked it up and will report back here.',
  startFailedBody = 'Could not start. Try again.',
  onStart,
  ...frame
}: EmptyStartProps) {
  const [state, act] = useReducer(emptyStartState, firstState)

  if (state.step === 'started') {
    return (
      <CardFrame {...frame}>
        <h3 className="ui-kit-title">
          <StateDot state="working" />
          {state.request}
        </h3>
        <p role="status">{startedBody}</p>
        <Facts
          facts={[
            { label: 'Started', value: 'Just now' },
            { label: state.count === 1 ? 'Task on the board' : 'Tasks on the board', value: state.count },
          ]}
        />
        <footer className="ui-kit-footer">
          <Button onClick={() => act('again')}>{againLabel}</Button>
        </footer>
      </CardFrame>
    )
  }

  const isStarting = state.step === 'starting'
  const request = state.draft.trim()
  async function start() {
    if (!request || isStarting) return
    act('start')
    act((await outcomeOf(() => onStart(request))) === 'worked' ? 'success' : 'failure')
  }
  return (
    <CardFrame {...frame}>
      <h3 className="ui-kit-title">{headline}</h3>
      <p>{body}</p>
      {state.hasFailed && (
        <p className="ui-kit-start-failed" role="status">
          {startFailedBody}
        </p>
      )}
      <form
        className="ui-kit-start"
        onSubmit={event => {
          event.preventDefault()
          void start()
        }}
      >
        <TextField
          className="ui-kit-grow"
          label="What you want done"
          hidesLabel
          placeholder={placeholder}
          value={state.draft}
          disabled={isStarting}
          onChange={({ target }) => act({ edit: target.value })}
        />
        <Button type="submit" look="primary" disabled={isStarting || !request}>
          {startLabel}
        </Button>
      </form>
      <div className="ui-kit-examples">
        {hint && <span className="ui-kit-quiet">{hint}</span>}
        {examples.map(example => (
          <Button key={example} size="small" disabled={isStarting} onClick={() => act({ edit: example })}>
            {example}
          </Button>
        ))}
      </div>
    </CardFrame>
  )
}
