import { codexGoalDisplayLabel } from '../../../lib/chat/codexGoals'
import type { CodexThreadGoal } from '../../../types'
import { formatElapsed, goalElapsedMs, useTickingNow } from '../model'
import { codexGoalStatusTone, goalObjectiveText } from './chatGoal'

export interface GoalAtWork {
  goal: CodexThreadGoal
  running: boolean
  runStartedAt?: number
}

export const CodexGoalBar = ({ onOpen, ...work }: GoalAtWork & { onOpen: () => void }) => (
  <button type="button" className="chat-bar" aria-haspopup="dialog" onClick={onOpen}>
    <GoalLine {...work}>{goalObjectiveText(work.goal.objective)}</GoalLine>
  </button>
)

/** Its state, some words, and how long it has been pursued. */
export function GoalLine({ goal, running, runStartedAt, children }: GoalAtWork & { children: string }) {
  const isCounting = running && goal.status === 'active'
  const now = useTickingNow(isCounting, runStartedAt)
  const elapsed = goalElapsedMs({ ...goal, now, running: isCounting, runStartedAt })
  return (
    <>
      <span className="chat-bar-chip" data-tone={codexGoalStatusTone(goal.status)}>
        {codexGoalDisplayLabel(goal.status)}
      </span>
      <span className="chat-bar-words">{children}</span>
      {elapsed !== undefined && <span className="chat-goal-aside">{formatElapsed(elapsed)}</span>}
    </>
  )
}
