/** A work card as the member's live message in its desk. */
import type { MemberWorkCard, Message, ToolCall } from '../../../types'
import { listOf, trimmedTextOf } from '../../base/json/fields'
import { oneLine } from '../../base/text/plainText'
import { isInFlight, memberLoopLineNeedsYou, memberWorkCardStatusLabel, STATUS_CALL } from './labels'

type Card = MemberWorkCard | null | undefined

/** Each of these goes before what the card says. */
export interface StreamOverrides {
  pending?: boolean
  final?: boolean
  statusLabel?: string
  text?: string
}

export function memberWorkCardStreamFields(
  card: Card,
  { pending, final, statusLabel, text }: StreamOverrides = {},
) {
  return {
    text: memberWorkCardThreadText(card, text),
    toolCalls: memberWorkCardToToolCalls(card),
    pending: pending ?? isInFlight(card),
    statusLabel:
      statusLabel ||
      (memberLoopLineNeedsYou(card?.next) ? 'Waiting' : memberWorkCardStatusLabel(card?.status)),
    meta: { kind: 'member_stream', final: Boolean(final), memberWorkCard: card ?? undefined },
  } satisfies Partial<Message>
}

export const memberWorkCardThreadText = (card: Card, override?: string): string =>
  oneLine(override ?? '', 200) || (isInFlight(card) ? '' : (card?.result ?? ''))

/** At least one for every card. Of the actions, only the newest is under way. */
export function memberWorkCardToToolCalls(card: Card): ToolCall[] {
  if (!card) return []
  const hasEnded = !isInFlight(card)
  const calls: ToolCall[] = []
  if (card.goal) calls.push({ id: 'member-goal', label: `Goal ${card.goal}`, done: true })
  if (card.next && memberLoopLineNeedsYou(card.next))
    calls.push({ id: 'member-wait', label: oneLine(card.next, 120), done: false })
  for (const [place, label] of listOf(card.tools).map(trimmedTextOf).entries())
    if (label) calls.push({ id: `member-tool-${place}`, label, done: hasEnded || place > 0 })
  return calls.length > 0 ? calls : [{ id: STATUS_CALL, label: statusLine(card), done: hasEnded }]
}

function statusLine({ status, thinking }: MemberWorkCard): string {
  if (status === 'waking') return 'Waking up'
  return thinking || (status === 'failed' ? 'Needs review' : 'Working')
}
