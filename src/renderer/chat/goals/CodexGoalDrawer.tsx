import { useState } from 'react'
import { Button, Dialog } from '../../ui'
import { type GoalAtWork, GoalLine } from './CodexGoalBar'
import { goalObjectiveText, goalProviderLabel } from './chatGoal'
import { GoalTextBox } from './GoalTextBox'

interface CodexGoalDrawerProps extends GoalAtWork {
  memberName?: string
  onClose: () => void
  onSubmit: (objective: string) => void
  onQueueNext: (objective: string) => void
}

/** Edits the chat's goal, or lines up the one after it. */
export function CodexGoalDrawer({
  memberName,
  onClose,
  onSubmit,
  onQueueNext,
  ...work
}: CodexGoalDrawerProps) {
  const { goal, running } = work
  const isComplete = goal.status === 'complete'
  const [text, setText] = useState(isComplete ? '' : goalObjectiveText(goal.objective))
  const objective = text.trim()
  const submit = () => objective && onSubmit(objective)
  const tokens = [goal.tokensUsed, goal.tokenBudget]
    .flatMap(count => count?.toLocaleString() ?? [])
    .join(' of ')
  const actions = (
    <>
      {running && !isComplete && (
        <Button disabled={!objective} onClick={() => onQueueNext(objective)}>
          Queue as next goal
        </Button>
      )}
      <Button look="primary" disabled={!objective} onClick={submit}>
        {isComplete ? 'Start goal' : 'Replace goal'}
      </Button>
    </>
  )
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={memberName ? `Goal for ${memberName}` : 'Goal'}
      description={goalObjectiveText(goal.objective)}
      actions={actions}
    >
      <div className="chat-goal-form">
        <div className="chat-bar">
          <GoalLine {...work}>
            {goalProviderLabel(goal.provider) + (goal.tokensUsed ? ` · ${tokens} tokens` : '')}
          </GoalLine>
        </div>
        <GoalTextBox aria-label="Objective" rows={4} value={text} onChange={setText} onSubmit={submit} />
      </div>
    </Dialog>
  )
}
