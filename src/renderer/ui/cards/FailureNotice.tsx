import { useState } from 'react'
import { clockTime } from '../../../lib/base/text/timeTexts'
import { Button } from '../Button'
import { Actions, type CardAction } from './Actions'
import { CardFrame, type FrameProps } from './CardFrame'
import { type Fact, Facts } from './Facts'
import { outcomeOf } from './outcomeOf'
import { StateDot } from './Status'

export interface FailureNoticeProps extends FrameProps {
  headline: string
  body: string
  nextStep?: string
  /** In place of the retry button. */
  actions?: CardAction[]
  retryLabel?: string
  retryingLabel?: string
  doneHeadline?: string
  doneBody?: string
  stoppedAt?: string
  facts?: Fact[]
  doneFacts?: Fact[]
  retryFailedBody?: string
  /** For a parent that follows the retry itself. */
  phase?: Phase
  onAction?: (action: CardAction) => void
  /** False, or a failure, means that it didn't work. Without any answer the card goes on saying that it tries. */
  onRetry?: () => unknown
}

type Phase = 'stopped' | 'retrying' | 'done'

/** Something has stopped: what, what to do next, and a way to try again. */
export function FailureNotice({
  headline,
  body,
  nextStep,
  actions,
  retryLabel = 'Try again',
  retryingLabel = 'Retrying…',
  doneHeadline,
  doneBody,
  stoppedAt,
  facts = [],
  doneFacts = [],
  retryFailedBody,
  phase: givenPhase,
  onAction,
  onRetry,
  ...frame
}: FailureNoticeProps) {
  const [ownPhase, setOwnPhase] = useState<Phase>('stopped')
  const [retryHasFailed, setRetryHasFailed] = useState(false)
  const [finishedAt, setFinishedAt] = useState('')
  const phase = givenPhase ?? ownPhase
  const isDone = phase === 'done'

  async function retry() {
    if (phase !== 'stopped') return
    if (!givenPhase) setOwnPhase('retrying')
    const outcome = await outcomeOf(() => onRetry?.())
    if (givenPhase || outcome === 'none') return
    setRetryHasFailed(outcome === 'failed')
    setOwnPhase(outcome === 'failed' ? 'stopped' : 'done')
    if (outcome === 'worked') setFinishedAt(clockTime())
  }

  const stoppedBody = retryHasFailed && phase === 'stopped' ? (retryFailedBody ?? body) : body
  return (
    <CardFrame {...frame} aria-live="polite">
      <h3 className="ui-kit-title">
        <StateDot state={isDone ? 'done' : 'stopped'} />
        {isDone ? doneHeadline : headline}
      </h3>
      <p>{isDone ? doneBody : stoppedBody}</p>
      <Facts
        facts={
          isDone
            ? [finishedAt && { label: 'Finished', value: finishedAt }, ...doneFacts]
            : [stoppedAt && { label: 'Stopped', value: stoppedAt }, ...facts]
        }
      />
      <footer className="ui-kit-footer">
        <span className="ui-kit-quiet">{!isDone && nextStep}</span>
        {actions ? (
          <Actions actions={actions} onAction={onAction} />
        ) : (
          <Button
            look="primary"
            disabled={isDone}
            busy={phase === 'retrying'}
            busyLabel={retryingLabel}
            onClick={retry}
          >
            {retryLabel}
          </Button>
        )}
      </footer>
    </CardFrame>
  )
}
