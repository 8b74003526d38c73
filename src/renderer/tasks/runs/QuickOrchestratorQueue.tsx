import { useMemo } from 'react'
import type { TeamHubRun } from '../../../lib/teamHub/model'
import { joinParts } from '../../../lib/teamHub/model/shared/text'
import { useElapsedLabel } from '../../chat/model'
import { queuedRuns, type RunStanding } from './runQueue'
import './runs.css'
import { ToneDot } from './ToneDot'

const ROWS_SHOWN = 5

interface QueueProps {
  runs: readonly TeamHubRun[]
  onOpen: (run: TeamHubRun) => void
}

/** The team's most pressing runs, in a few rows. */
export function QuickOrchestratorQueue({ runs, onOpen }: QueueProps) {
  const queue = useMemo(() => queuedRuns(runs), [runs])
  return (
    <div className="tasks-queue">
      {queue.slice(0, ROWS_SHOWN).map(row => (
        <QueueRow key={row.run.id} {...row} onOpen={onOpen} />
      ))}
      {queue.length === 0 && <small>Nothing is running or waiting.</small>}
      {queue.length > ROWS_SHOWN && <small>and {queue.length - ROWS_SHOWN} more</small>}
    </div>
  )
}

function QueueRow({
  run,
  label,
  tone,
  onOpen,
}: { run: TeamHubRun } & RunStanding & Pick<QueueProps, 'onOpen'>) {
  const elapsed = useElapsedLabel(run.startedAt, tone === 'working')
  return (
    <button type="button" title={run.title} onClick={() => onOpen(run)}>
      <ToneDot tone={tone} />
      <span>{run.title}</span>
      <small>{joinParts([label, run.actorLabel, elapsed])}</small>
    </button>
  )
}
