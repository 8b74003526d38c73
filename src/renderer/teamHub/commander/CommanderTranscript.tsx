import { memo, useEffect, useLayoutEffect, useRef } from 'react'
import { useStore } from 'zustand'
import type { CommanderMessage } from '../../../lib/teamHub/commander/context/transcript'
import { commanderSupervisorUpdateHeading } from '../../../lib/teamHub/commander/supervisor/cards'
import { splitDetails } from '../../../lib/teamHub/commander/supervisor/details'
import { MarkdownText, PlainText } from '../../chat/markdown'
import { useWorkbench } from '../../frame'
import { Button, EmptyState, Spinner } from '../../ui'
import { returnFocus } from '../../ui/returnFocus'
import { commanderOf } from './commander'
import './commander.css'

/** What the person and the Commander have said in a project. It follows the newest line unless they have scrolled up. */
export function CommanderTranscript({ projectId }: { projectId: string }) {
  const { log, unanswered } = commanderOf(useWorkbench())
  const messages = useStore(log.state, state => state.messages[projectId])
  const isAnswering = useStore(unanswered, counts => Boolean(counts[projectId]))
  const scroller = useRef<HTMLDivElement>(null)
  const last = messages?.at(-1)
  useLayoutEffect(() => {
    if (last?.role === 'user') scroller.current?.scrollTo({ top: 0 })
  }, [last])

  if (!messages?.length)
    return (
      <div className="team-hub-commander-empty">
        <EmptyState title="Tell Commander what to move">
          Name a piece of work and it becomes a task that reports back here. Or ask how things stand, or steer
          the team's loop with “run next”, “run for 10 minutes” or “always-on status”.
        </EmptyState>
      </div>
    )
  return (
    <div ref={scroller} className="team-hub-commander-log" role="log" aria-label="Commander chat">
      <div>
        {messages.map(message => (
          <Line key={message.id} projectId={projectId} message={message} />
        ))}
        {isAnswering && (
          <p className="team-hub-commander-waiting">
            <Spinner /> Working on it…
          </p>
        )}
      </div>
    </div>
  )
}

const Line = memo(({ projectId, message }: { projectId: string; message: CommanderMessage }) => {
  const { chats } = useWorkbench()
  const { role, text, meta: { kind, threadId, taskRef, supervisorDecision: decision, cutOff } = {} } = message
  return (
    <article data-role={role} data-decision={decision} data-failed={kind === 'commander_error' || undefined}>
      {decision && taskRef && <h3>{commanderSupervisorUpdateHeading(taskRef, { decision })}</h3>}
      {role === 'user' ? <PlainText>{text}</PlainText> : <Answer text={text} isOnWork={Boolean(taskRef)} />}
      {threadId && (
        <Button
          size="small"
          look={decision ? 'plain' : 'quiet'}
          onClick={() => chats.selectThread(projectId, threadId)}
        >
          Open its chat
        </Button>
      )}
      {cutOff && <SendAgain projectId={projectId} message={message} />}
    </article>
  )
})

function SendAgain({ projectId, message }: { projectId: string; message: CommanderMessage }) {
  const workbench = useWorkbench()
  const project = workbench.projects.find(projectId)
  // The pressed button goes, and the focus too.
  useEffect(() => returnFocus, [])
  return (
    project && (
      <Button size="small" onClick={() => void commanderOf(workbench).sendAgain(message, project)}>
        Send again
      </Button>
    )
  )
}

const PROOF_LINE = /^\*\*Proof:\*\* (.*)\n(?=\*\*Decision:)/m

/** Folds away a receipt's proof and a worker's details: paths, codes and numbers. */
function Answer({ text, isOnWork }: { text: string; isOnWork: boolean }) {
  const { card, details } = isOnWork ? splitDetails(text) : { card: text, details: '' }
  const proof = PROOF_LINE.exec(card)?.[1]
  const folded = proof || details
  return (
    <>
      <MarkdownText text={card.replace(PROOF_LINE, '')} />
      {folded && (
        <details>
          <summary>{proof ? 'Proof' : 'Details'}</summary>
          {folded}
        </details>
      )}
    </>
  )
}
