import { FileInput, Image } from 'lucide-react'
import { useEffect } from 'react'
import type { Message, MessagePart } from '../../../../types'
import { Disclosure, IconButton } from '../../../ui'
import { CopyButton, MarkdownText } from '../../markdown'
import { clearThinkingClock, stripStoppedAndMarker, Thinking } from '../../model'
import { DialogueOptions } from './DialogueOptions'
import { withoutFailure } from './Failure'
import { isInterrupted } from './isInterrupted'
import { MessageParts } from './MessageParts'
import type { MessageRowProps } from './MessageRow'
import { MessageCards, useIsToldByCard } from './messageCards'
import { Outcome } from './Outcome'
import { SentTime } from './SentTime'

export function AssistantMessage(props: MessageRowProps) {
  const { message, assistantLabel = 'Nuvro', showSpeaker, repliedWith, onServerOption } = props
  const { id, pending = false, statusLabel, thinking, serverOptions = [] } = message
  const isToldByCard = useIsToldByCard(message)
  useEffect(() => {
    if (!pending) clearThinkingClock(id)
  }, [pending, id])
  return (
    <article
      className="chat-message"
      data-role="assistant"
      data-outcome={message.turnOutcome}
      aria-label={assistantLabel}
      aria-busy={pending}
    >
      {showSpeaker && <div className="chat-message-speaker">{assistantLabel}</div>}
      {statusLabel && !pending && <div className="chat-message-status">{statusLabel}</div>}
      {thinking && (
        <Disclosure className="chat-message-thoughts" heading="Thoughts">
          <MarkdownText text={thinking} />
        </Disclosure>
      )}
      <MessageParts
        messageId={id}
        parts={isToldByCard ? [] : withoutFailure(partsOf(message), message)}
        live={pending}
        stripInterruptedNote={isInterrupted(message)}
        onAnswer={onServerOption}
        repliedWith={repliedWith}
      />
      <MessageCards {...props} />
      {pending ? <Progress {...props} /> : <Outcome {...props} />}
      {!pending && serverOptions.length > 0 && onServerOption && !repliedWith && (
        <DialogueOptions
          prompt={message.serverOptionsPrompt}
          options={serverOptions}
          onOption={onServerOption}
        />
      )}
      {!pending && <Footer {...props} />}
    </article>
  )
}

function Progress({ message, liveStream }: MessageRowProps) {
  const { id, statusLabel, waitStartedAt, createdAt } = message
  const word = liveStream === 'stopping' ? 'Stopping' : 'Working'
  return (
    <Thinking
      label={statusLabel && statusLabel !== word ? `${word} · ${statusLabel}` : word}
      startKey={id}
      startedAt={waitStartedAt ?? new Date(createdAt).getTime()}
    />
  )
}

function Footer({ message, onVisualSummary, onApplyToDoc }: MessageRowProps) {
  const isCutShort = message.turnOutcome === 'stopped' || isInterrupted(message)
  const text = isCutShort ? stripStoppedAndMarker(message.text ?? '') : message.text
  if (!text) return null
  return (
    <footer className="chat-message-footer">
      <CopyButton label="Copy reply" text={text} />
      {onApplyToDoc && (
        <IconButton
          size="small"
          label="Apply to document"
          icon={<FileInput />}
          onClick={() => onApplyToDoc(text)}
        />
      )}
      {onVisualSummary && !message.visualSummary && !message.staysOnDevice && (
        <IconButton
          size="small"
          label="Visual summary"
          icon={<Image />}
          onClick={() => onVisualSummary(message.id)}
        />
      )}
      <SentTime message={message} />
    </footer>
  )
}

/** Messages of earlier versions have only their text. */
const partsOf = ({ parts = [], text }: Message): readonly MessagePart[] =>
  parts.length > 0 || !text ? parts : [{ id: 'text', type: 'text', text }]
