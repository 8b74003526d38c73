import { CircleAlert, FileInput, Image } from 'lucide-react'
import type { Message, MessagePart, ReceiptAction } from '../../../../types'
import { Disclosure, IconButton } from '../../../ui'
import { CopyButton, MarkdownText } from '../../markdown'
import { INTERRUPTED_TURN_MARKER, stripStoppedAndMarker, Thinking } from '../../model'
import { AmbientCardView, CloudWakeCard, HelperRows, ReceiptActions, TurnReceiptCard } from '../../tools'
import { DialogueOptions } from './DialogueOptions'
import { InterruptedTurnActions } from './InterruptedTurnActions'
import { MessageParts } from './MessageParts'
import type { MessageRowProps } from './MessageRow'
import { messageTimeLabel } from './messageTime'
import { VisualSummaryPanel } from './VisualSummaryPanel'

export function AssistantMessage(props: MessageRowProps) {
  const { message, assistantLabel = 'Nuvro', showSpeaker, repliedWith, onServerOption } = props
  const { id, pending = false, statusLabel, thinking, helpers = [], cloudWake, serverOptions = [] } = message
  const { visualSummary } = message
  return (
    <article
      className="message"
      data-role="assistant"
      data-outcome={message.turnOutcome}
      aria-label={assistantLabel}
      aria-busy={pending}
    >
      {showSpeaker && <div className="message-speaker">{assistantLabel}</div>}
      {statusLabel && !pending && <div className="message-status">{statusLabel}</div>}
      {thinking && (
        <Disclosure className="message-thoughts" heading="Thoughts">
          <MarkdownText text={thinking} />
        </Disclosure>
      )}
      <MessageParts
        messageId={id}
        parts={partsOf(message)}
        live={pending}
        stripInterruptedNote
        onAnswer={onServerOption}
        repliedWith={repliedWith}
      />
      {helpers.length > 0 && <HelperRows helpers={helpers} />}
      {message.ambientCard && (
        <AmbientCardView
          card={message.ambientCard}
          onOpenTranscript={props.onAmbientOpenTranscript}
          onOpenTask={props.onAmbientOpenTask}
        />
      )}
      {cloudWake && <CloudWakeCard wake={cloudWake} />}
      {visualSummary && (
        <VisualSummaryPanel
          visualSummary={visualSummary}
          onClear={props.onClearVisualSummary && (() => props.onClearVisualSummary?.(id))}
        />
      )}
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
      label={statusLabel ? `${word} · ${statusLabel}` : word}
      startKey={id}
      startedAt={waitStartedAt ?? new Date(createdAt).getTime()}
    />
  )
}

/** What can be done about a reply that isn't what it should be, and the receipt of one that is. */
function Outcome({ message, showReceipt, repliedWith, onReceiptAction }: MessageRowProps) {
  const { id, text = '', receipt, setup, turnOutcome } = message
  const onAction = onReceiptAction && ((action: ReceiptAction) => onReceiptAction(id, action))
  if (text.includes(INTERRUPTED_TURN_MARKER) || receipt?.status === 'interrupted')
    return <InterruptedTurnActions messageId={id} receipt={receipt} onAction={onReceiptAction} />
  if (setup) return onAction && <ReceiptActions actions={setupActions(setup)} onAction={onAction} />
  if (receipt && showReceipt) return <TurnReceiptCard receipt={receipt} onAction={onAction} />
  const retry = onAction && !repliedWith && <ReceiptActions actions={['retry']} onAction={onAction} />
  if (turnOutcome === 'stopped') return retry
  if (turnOutcome === 'failed')
    return (
      <div className="message-failure">
        <CircleAlert />
        <span>This reply ended with an error.</span>
        {retry}
      </div>
    )
  return null
}

const setupActions = ({ action, lookAround }: NonNullable<Message['setup']>): ReceiptAction[] => [
  action === 'sign-in' ? 'sign-in' : 'open-settings',
  ...(lookAround ? (['look-around'] as const) : []),
]

function Footer({ message, onVisualSummary, onApplyToDoc }: MessageRowProps) {
  const text = stripStoppedAndMarker(message.text ?? '')
  if (!text) return null
  return (
    <footer className="message-footer">
      <CopyButton label="Copy reply" text={text} />
      {onApplyToDoc && (
        <IconButton
          size="small"
          label="Apply to document"
          icon={<FileInput />}
          onClick={() => onApplyToDoc(text)}
        />
      )}
      {onVisualSummary && !message.visualSummary && (
        <IconButton
          size="small"
          label="Visual summary"
          icon={<Image />}
          onClick={() => onVisualSummary(message.id)}
        />
      )}
      <time>{messageTimeLabel(message)}</time>
    </footer>
  )
}

/** Messages of earlier versions have only their text. */
const partsOf = ({ parts = [], text }: Message): readonly MessagePart[] =>
  parts.length > 0 || !text ? parts : [{ id: 'text', type: 'text', text }]
