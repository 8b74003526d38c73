import { CopyButton, PlainText } from '../../markdown'
import { GoalCommandCard } from './GoalCommandCard'
import { MessageAttachments } from './MessageAttachments'
import type { MessageRowProps } from './MessageRow'
import { SentTime } from './SentTime'

export function UserMessage({ message, userLabel = 'You', showSpeaker }: MessageRowProps) {
  const { text = '', attachments, commandCard } = message
  return (
    <article className="chat-message" data-role="user" aria-label={userLabel}>
      {showSpeaker && <div className="chat-message-speaker">{userLabel}</div>}
      <MessageAttachments attachments={attachments} />
      {(commandCard || text) && (
        <div className="chat-message-bubble">
          {commandCard ? <GoalCommandCard card={commandCard} /> : <PlainText>{text}</PlainText>}
        </div>
      )}
      <footer className="chat-message-footer">
        <SentTime message={message} />
        {text && <CopyButton label="Copy message" text={text} />}
      </footer>
    </article>
  )
}
