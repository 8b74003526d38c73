import { useState } from 'react'
import type { HomeDraftOption } from '../../types'
import { CopyButton } from '../chat/markdown'
import { useChats } from '../chat/model'
import type { MessageRowProps } from '../chat/thread/message/MessageRow'
import { Button } from '../ui'
import { plainErrorText } from '../ui/plainErrorText'
import './homeDraftCard.css'
import { redraftHomeReply } from './homeTurn'

/** Below a drafted reply: the mail that it answers, and others that the person may have meant. */
export function HomeDraftCard({ message }: MessageRowProps) {
  const chats = useChats()
  const [error, setError] = useState('')
  const { id: answered, to, subject, noReply, note, flagged = [], options = [] } = message.meta!.homeDraft!
  const others = options.filter(({ id }) => id !== answered)
  /** Two mails of one conversation differ only in their times. */
  const hasTwin = (option: HomeDraftOption) =>
    options.some(other => other !== option && other.to === option.to && other.subject === option.subject)

  function redraft(emailId: string): void {
    const { messagesByThread, threadsByProject, runningThreads } = chats.state.getState()
    const threadId = keyWith(messagesByThread, message.id)
    const projectId = threadId && keyWith(threadsByProject, threadId)
    if (!threadId || !projectId) return
    setError(runningThreads.has(threadId) ? 'Wait for the current reply to finish.' : '')
    redraftHomeReply(chats, projectId, threadId, message.id, emailId).catch(failure =>
      setError(plainErrorText(failure, 'Could not redraft. Try again.')),
    )
  }

  return (
    <section className="home-player-draft" aria-label="Draft">
      <header>
        <span>
          Draft to <strong>{to}</strong> · {subject}
        </span>
        {!message.pending && <CopyButton label="Copy draft" text={message.text ?? ''} />}
      </header>
      {noReply && <p>This sender doesn't read replies.</p>}
      {note && (
        <p role="status">
          {note} {flagged.map(sentence => `“${sentence}”`).join(' ')}
        </p>
      )}
      {error && <p role="alert">{error}</p>}
      {others.length > 0 && !message.pending && (
        <div>
          Answer instead:
          {others.map(option => (
            <Button key={option.id} size="small" onClick={() => redraft(option.id)}>
              {[
                option.to,
                option.subject,
                hasTwin(option) && option.when,
                option.noReply && "doesn't read replies",
              ]
                .filter(Boolean)
                .join(' · ')}
            </Button>
          ))}
        </div>
      )}
    </section>
  )
}

const keyWith = (lists: Record<string, readonly { id: string }[]>, wanted: string): string | undefined =>
  Object.keys(lists).find(key => lists[key]?.some(({ id }) => id === wanted))
