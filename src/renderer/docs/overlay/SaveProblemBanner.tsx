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
    // A press leaves the caret in the text: the banner is about to go, and the next key would land in the chat.
    <div className="docs-problem" role="alert" onMouseDown={event => event.preventDefault()}>
      <p>{sentence}</p>
      {Object.entries(choices).map(([label, choose]) => (
        <Button key={label} size="small" onClick={choose}>
          {label}
        </Button>
      ))}
      {isHeldOpen && (
        <Button
          size="small"
          look="danger"
          onClick={() => {
            session.discard()
            onDiscard()
          }}
        >
          Close without saving
        </Button>
      )}
    </div>
  )
}

function reasonOf(error: string): string {
  if (/ENOSPC|EDQUOT/.test(error)) return 'The disk is full.'
  if (/EACCES|EPERM|EROFS|path not allowed/.test(error)) return 'Nuvro may not write there.'
  return error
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
        sentence: `Your edits could not be saved. ${reasonOf(problem.error)}`,
        choices: { 'Try again': session.flush },
      }
  }
}
