import { useStore } from 'zustand'
import type { LocalFleetTaskView } from '../../../types'
import { Row, type Tone } from '../../settings'
import { Button } from '../../ui'
import './lending.css'
import type { Lending } from './lending'

const PHASES: Record<string, [Tone, string]> = {
  pending_claim: ['warning', 'The business has not confirmed that this task is yours.'],
  running: ['warning', 'Being drafted, unless a quit has cut it off.'],
  pending_result: ['warning', 'The draft is kept here, and has not been delivered yet.'],
  pending_completion: ['warning', 'The draft was sent, and no answer has come.'],
  pending_release: ['warning', 'The task was given back, and no answer has come.'],
  blocked: ['danger', 'No draft was delivered. Release the task to go on with another.'],
  released: ['neutral', 'Given back to the business.'],
  review: ['success', 'Delivered for review.'],
}

/** The current task, and the ways to settle it if it was interrupted. */
export function LastRun({
  run,
  lending,
}: {
  run: NonNullable<LocalFleetTaskView['current']>
  lending: Lending
}) {
  const { taskId, title, state, summary, artifactPath } = run
  const action = useStore(lending.state, shown => shown.action)
  const [tone, standing] = PHASES[state] ?? ['neutral', state]
  const isDraftingHere = action === 'run'
  const needsSettling = !isDraftingHere && state !== 'review' && state !== 'released'
  return (
    <Row
      role="group"
      aria-label="Last run"
      dot={tone}
      title={title}
      detail={<span role="status">{isDraftingHere ? 'Olni is writing…' : standing}</span>}
      controls={
        <>
          {state === 'running' && <Button onClick={lending.stop}>Stop</Button>}
          {needsSettling && (
            <>
              <Button busy={action === 'reconcile'} onClick={() => lending.reconcile(taskId)}>
                Reconcile
              </Button>
              <Button busy={action === 'release'} onClick={() => lending.release(taskId)}>
                Release
              </Button>
            </>
          )}
        </>
      }
    >
      {summary && (state === 'review' || state.startsWith('pending_')) && (
        <figure className="home-player-lent-draft">
          <blockquote>{summary}</blockquote>
          <figcaption>{artifactPath}</figcaption>
        </figure>
      )}
    </Row>
  )
}
