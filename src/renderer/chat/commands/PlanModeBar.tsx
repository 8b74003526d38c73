import { Button } from '../../ui'
import { useIsRunning } from '../model'
import { setPlanMode, usePlanMode } from '../model/planMode'
import '../screen/chatBar.css'

export function PlanModeBar({ threadId }: { threadId: string }) {
  const isOn = usePlanMode(threadId)
  const isRunning = useIsRunning(threadId)
  if (!isOn) return null
  return (
    <div className="chat-bar" role="status">
      <span className="chat-bar-chip" data-tone="accent">
        Plan mode
      </span>
      <span className="chat-bar-words">The engine reads and plans. It changes no files.</span>
      <Button size="small" look="quiet" disabled={isRunning} onClick={() => setPlanMode(threadId, false)}>
        Turn off
      </Button>
    </div>
  )
}
