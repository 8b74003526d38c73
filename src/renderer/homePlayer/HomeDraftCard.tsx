import { useState } from 'react'
import { useChatState, useChats } from '../chat/model'
import type { MessageRowProps } from '../chat/thread/message/MessageRow'
import { Button } from '../ui'
import { plainErrorText } from '../ui/plainErrorText'
import './homeDraftCard.css'
import { redraftHomeReply } from './homeTurn'

/** Under a drafted reply: which mail it answers, and the others that the person may have meant. */
export function HomeDraftCard({ message }: MessageRowProps) {
  const chats = useChats()
  const [error, setError] = useState('')
  const threadId = useChatState(({ messagesByThread }) =>
    Object.keys(messagesByThread).find(id => messagesByThread[id]?.includes(message)),
  )
  const { id: answered, to, subject, noReply, note, flagged = [], options = [] } = message.meta!.homeDraft!
  const others = options.filter(({ id }) => id !== answered)

  function redraft(emailId: string): void {
    const projects = Object.entries(chats.state.getState().threadsByProject)
    const [projectId] = projects.find(([, threads]) => threads.some(({ id }) => id === threadId)) ?? []
    if (projectId && threadId)
      redraftHomeReply(chats, projectId, threadId, message.id, emailId).catch(failure =>
        setError(plainErrorText(failure, 'Could not redraft. Try again.')),
      )
  }

  return (
    <section className="home-player-draft" aria-label="Draft">
      <p>
        Draft to <strong>{to}</strong> · {subject}
      </p>
      {noReply && <p>This sender doesn't read replies.</p>}
      {(error || note) && (
        <p role="status">
          {error || note} {flagged.map(sentence => `“${sentence}”`).join(' ')}
        </p>
      )}
      {others.length > 0 && !message.pending && (
        <div>
          Answer instead:
          {others.map(option => (
            <Button key={option.id} size="small" onClick={() => redraft(option.id)}>
              {option.to} · {option.subject}
            </Button>
          ))}
        </div>
      )}
    </section>
  )
}
