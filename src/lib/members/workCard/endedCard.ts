/** The last word on a work card, as a message in the member's desk. */
import type { MemberWorkCard, Message } from '../../../types'
import { listOf, trimmedTextOf } from '../../base/json/fields'
import { oneLine } from '../../base/text/plainText'

export function endedCardFields(card: MemberWorkCard | undefined, statusLabel = '', text = '') {
  const tools = listOf(card?.tools).map(trimmedTextOf).filter(Boolean)
  const steps = [card?.goal && `Goal ${card.goal}`, ...tools].filter(Boolean)
  return {
    text: oneLine(text, 200),
    toolCalls: steps.map((label, index) => ({ id: `member-step-${index}`, label: label!, done: true })),
    pending: false,
    statusLabel,
    meta: { kind: 'member_stream', final: true, memberWorkCard: card },
  } satisfies Partial<Message>
}
