import { Target } from 'lucide-react'
import { useState } from 'react'
import type { GoalCommandCard as GoalCommand } from '../../../../types'
import { Button } from '../../../ui'

const HEADINGS: Record<GoalCommand['action'], string> = {
  start: 'New goal',
  replace: 'Goal replaced',
  queue: 'Goal queued',
}

/** A goal that the person gave by command, in place of the long prompt that the engine got. */
export function GoalCommandCard({ card: { action, objective, hiddenPrompt } }: { card: GoalCommand }) {
  const [showsPrompt, setShowsPrompt] = useState(false)
  return (
    <div className="chat-goal-command" data-goal-command-card="true">
      <header>
        <Target />
        {HEADINGS[action]}
      </header>
      <p>{objective || 'No goal objective'}</p>
      {hiddenPrompt && (
        <Button
          size="small"
          look="quiet"
          aria-expanded={showsPrompt}
          onClick={() => setShowsPrompt(!showsPrompt)}
        >
          {showsPrompt ? 'Hide prompt' : 'View prompt'}
        </Button>
      )}
      {showsPrompt && <pre>{hiddenPrompt}</pre>}
    </div>
  )
}
