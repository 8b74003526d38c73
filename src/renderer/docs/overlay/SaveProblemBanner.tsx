import { useStore } from 'zustand'
import { Button } from '../../ui'
import type { DocumentSession, SaveProblem } from '../documentSession'

export function SaveProblemBanner({
  session,
  onDiscard,
}: {
  session: DocumentSession
  onDiscard: () => void
}) {
  const problem = useStore(session.state, state => state.problem)
  const isHeldOpen = useStore(session.state, state => state.isHeldOpen)
  if (!problem) return null
  const { sentence, choices } = wordsFor(problem, session)
  return (
    <div className="docs-problem" role="alert">
      <p>{sentence}</p>
      {Object.entries(choices).map(([label, choose]) => (
        <Button key={label} size="small" onClick={choose}>
          {label}
        </Button>
      ))}
      {isHeldOpen && (
        <Button size="small" look="danger" onClick={onDiscard}>
          Close without saving
        </Button>
      )}
    </div>
  )
}

function wordsFor(
  problem: SaveProblem,
  session: DocumentSession,
): { sentence: string; choices: Record<string, () => unknown> } {
  switch (problem.kind) {
    case 'conflict':
      return {
        sentence:
          'This file changed on disk while you were editing. The text that you don’t choose goes to the version history.',
        choices: { 'Keep my edits': session.keepMine, 'Load from disk': session.takeTheirs },
      }
    case 'missing':
      return { sentence: 'This file was moved or deleted.', choices: { 'Save it again': session.keepMine } }
    case 'failed':
      return {
        sentence: `Your edits could not be saved. ${problem.error}`,
        choices: { 'Try again': session.flush },
      }
  }
}
