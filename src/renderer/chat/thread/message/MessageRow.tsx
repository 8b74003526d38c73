import { memo } from 'react'
import type { Message, ReceiptAction } from '../../../../types'
import type { Reply } from '../../tools'
import { AssistantMessage } from './AssistantMessage'
import './message.css'
import { UserMessage } from './UserMessage'

/**
 * A row is drawn anew only when one of these has changed, so callbacks have to stay the same. An action without a
 * callback has no button.
 */
export interface MessageRowProps {
  message: Message
  /** What the turn of this message does just now, as long as it streams in this window. */
  liveStream?: 'running' | 'stopping'
  userLabel?: string
  assistantLabel?: string
  showSpeaker?: boolean
  showReceipt?: boolean
  /** What the person has answered to the message's plan, question or options. */
  repliedWith?: string
  onServerOption?: (option: Reply) => void
  onReceiptAction?: (messageId: string, action: ReceiptAction) => void
  /** The chat stays on this computer, so no turn of it is handed to another engine. */
  isOnDevice?: boolean
  onVisualSummary?: (messageId: string) => void
  onClearVisualSummary?: (messageId: string) => void
  onApplyToDoc?: (text: string) => void
  onAmbientOpenTranscript?: (path: string) => void
  onAmbientOpenTask?: (taskId: string, title: string) => void
}

export const MessageRow = memo((props: MessageRowProps) =>
  props.message.role === 'user' ? <UserMessage {...props} /> : <AssistantMessage {...props} />,
)
