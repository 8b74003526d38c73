import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import type { Message, MessagePart } from '../../../../types'
import { PlainText } from '../../markdown'
import './failure.css'

const HEADING = 'This reply ended with an error.'

/** Why a turn failed, so that nobody takes it for the answer. Its children are what can be done about it. */
export const Failure = ({ reason, children }: { reason?: string; children?: ReactNode }) => (
  // biome-ignore lint/a11y/useSemanticElements: it is no part of a form
  <div className="chat-failure" role="group" aria-label={HEADING}>
    <CircleAlert />
    <div className="chat-failure-words">
      <strong>{HEADING}</strong>
      {reason && <PlainText>{reason}</PlainText>}
    </div>
    {children}
  </div>
)

/** What was said before the turn failed: the reason stands in the notice. */
export function withoutFailure(parts: readonly MessagePart[], { failure }: Message): readonly MessagePart[] {
  const index = parts.findLastIndex(({ type }) => type === 'text')
  const last = parts[index]
  if (!failure || last?.type !== 'text' || !last.text.endsWith(failure)) return parts
  return parts.with(index, { ...last, text: last.text.slice(0, -failure.length) })
}
