import type { ChatHelper } from '../../../types'
import { StatusMark } from '../../ui/cards/Status'
import { activeHelper } from '../helpers'
import { formatElapsed, useElapsedLabel } from '../model'
import { ExpandableAnswer } from './ExpandableAnswer'
import './helperRows.css'

const STATUS_WORDS: Record<ChatHelper['status'], string> = {
  starting: 'Starting',
  working: 'Working',
  finished: 'Finished',
  failed: 'Failed',
  stopped: 'Stopped',
  // The application stopped watching before the helper told how it ended.
  unknown: 'Result unconfirmed',
}

const MARKS: Partial<Record<ChatHelper['status'], string>> = {
  starting: 'running',
  working: 'running',
  finished: 'completed',
  failed: 'failed',
}

/** The agents that an engine started while it answered. */
export const HelperRows = ({ helpers }: { helpers: readonly ChatHelper[] }) => (
  <ul className="chat-helper-rows" aria-label="Helper agents">
    {helpers.map(helper => (
      <HelperRow key={helper.id} helper={helper} />
    ))}
  </ul>
)

function HelperRow({ helper }: { helper: ChatHelper }) {
  const { status, task, model, enginesUsed = [], startedAt, endedAt, response } = helper
  const running = useElapsedLabel(startedAt, activeHelper(status))
  const took = startedAt && endedAt ? formatElapsed(endedAt - startedAt) : ''
  const facts = [STATUS_WORDS[status], running || took, model, ...enginesUsed].filter(Boolean)
  return (
    <li>
      <StatusMark status={MARKS[status] ?? status} />
      <div>
        {task || 'Helper agent'}
        <small>{facts.join(' · ')}</small>
        {response && <ExpandableAnswer line="View response" response={response} />}
      </div>
    </li>
  )
}
