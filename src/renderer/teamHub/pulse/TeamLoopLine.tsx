/** Whether the project's background loop works, idles, is stuck or is off. A press shows its last ticks. */
import { useEffect, useState } from 'react'
import type { TeamLoopPulse } from '../../../types'
import { useWorkbench } from '../../frame'
import { startPolling } from '../../ui'
import { Dot } from '../board/marks'
import { HUB_POLL_MS } from '../state/signals'
import './pulse.css'
import { formatPulseAge } from './pulseAge'

const TONES = { working: 'success', stuck: 'warning', idle: 'muted', off: 'dim' } as const

export const TeamLoopLine = ({ projectPath }: { projectPath?: string }) =>
  projectPath ? <LoopLine key={projectPath} projectPath={projectPath} /> : null

function LoopLine({ projectPath }: { projectPath: string }) {
  const { bridge } = useWorkbench()
  const [pulse, setPulse] = useState<TeamLoopPulse>()
  const [isOpen, setOpen] = useState(false)
  useEffect(() => {
    async function load(): Promise<void> {
      const answer = await bridge.getTeamLoopPulse(projectPath).catch(() => undefined)
      setPulse(answer && 'state' in answer ? answer : undefined)
    }
    void load()
    return startPolling(load, HUB_POLL_MS)
  }, [bridge, projectPath])

  if (!pulse || (pulse.state === 'off' && !pulse.lastTickAt)) return null
  const reason = pulse.reason || 'No background team runs yet.'
  return (
    <div className="team-hub-loop-line" data-team-loop-pulse={pulse.state}>
      <button type="button" aria-expanded={isOpen} title={reason} onClick={() => setOpen(!isOpen)}>
        <Dot tone={TONES[pulse.state]} />
        <span>{reason}</span>
        {pulse.lastTickAt && <small>{formatPulseAge(pulse.lastTickAt)}</small>}
      </button>
      {isOpen && (
        <div>
          <p>{reason}</p>
          {pulse.recentTicks.slice(0, 5).map(({ at, ok, executedCount, error }) => (
            <div key={at} className="team-hub-stack">
              <span>
                {formatPulseAge(at)} · {ok ? (executedCount > 0 ? 'Did work' : 'Found nothing') : 'Failed'}
              </span>
              {error && <small title={error}>{error}</small>}
            </div>
          ))}
          {pulse.fixCommand && (
            <pre>
              <code>{pulse.fixCommand}</code>
            </pre>
          )}
        </div>
      )}
    </div>
  )
}
