/** What a card or a next-run line does to the desk. Each edit is worked out on what is stored when its turn comes. */
import type { Message } from '../../../types'
import { isMemberRunMessage, preferredMemberRunMessage } from '../../threads/mergeMessages'
import type { DeskEdit } from '../desk/deskEdit'
import { isMemberRunCard, memberNextRunMessageId } from './messageIds'
import type { NextRun } from './nextRunText'
import type { MemberRunOutcome } from './outcome'

export interface NextRunLine extends Pick<NextRun, 'outcome' | 'off'> {
  slug: string
  text: string
  now: number
  takeSeq: () => number
}

interface ListChange {
  upsert?: readonly Message[]
  remove?: readonly string[]
  /** These come back at the end when they are upserted too. */
  moveToEnd?: readonly string[]
}

export const waitKeyOf = ({ status, waitCode = 'ask', waitingOn = '' }: MemberRunOutcome): string =>
  status === 'waiting' ? `${waitCode}:${waitingOn}` : ''

/** A card takes the place of the next-run line, and of the card before it when both wait on the same thing. */
export function cardEdit(stored: Message[], slug: string, card: Message): DeskEdit {
  const waitKey = card.meta?.memberRun?.waitKey
  const before = waitKey ? latestWaitingCard(stored, slug, card.id) : undefined
  const repeated = before && before.meta?.memberRun?.waitKey === waitKey ? [before.id] : []
  return upsertEdit(stored, card, [memberNextRunMessageId(slug), ...repeated])
}

/** Null when the desk says it already, or has nothing that the line could follow. */
export function nextRunEdit(stored: Message[], line: NextRunLine): DeskEdit | null {
  const { slug, text, off, now, takeSeq } = line
  const id = memberNextRunMessageId(slug)

  const card = cardThatTellsTheWait(stored, line)
  if (card) {
    const isTold = card.text === text && !stored.some(message => message.id === id)
    return isTold ? null : upsertEdit(stored, retold(card, text, takeSeq()), [id])
  }

  const last = stored.at(-1)
  if (last?.id === id && last.text === text) return null
  if (off && !stored.some(message => isMemberRunMessage(message) && isOf(message, slug))) return null
  const message: Message = {
    id,
    role: 'assistant',
    origin: 'task',
    createdAt: now,
    text,
    statusLabel: 'Next run',
    pending: false,
    meta: { kind: 'member_next_run', memberRun: { owner: 'main', slug, seq: takeSeq(), updatedAt: now } },
  }
  const messages = applyMemberRunMessages(stored, { upsert: [message], moveToEnd: [id] })
  return { messages, upserted: [message], removedIds: [], moveToEnd: true }
}

export function applyMemberRunMessages(
  stored: readonly Message[],
  { upsert = [], remove = [], moveToEnd = [] }: ListChange,
): Message[] {
  const messages = stored.filter(({ id }) => !remove.includes(id) && !moveToEnd.includes(id))
  for (const message of upsert.filter(({ id }) => id)) {
    const index = messages.findIndex(({ id }) => id === message.id)
    if (index < 0) messages.push(message)
    else messages[index] = preferredMemberRunMessage(messages[index]!, message)
  }
  return messages
}

function upsertEdit(stored: Message[], message: Message, remove: string[]): DeskEdit {
  const messages = applyMemberRunMessages(stored, { upsert: [message], remove })
  return {
    messages,
    // The windows take what they are told, so they are told the copy that won.
    upserted: messages.filter(({ id }) => id === message.id),
    removedIds: remove.filter(id => stored.some(known => known.id === id)),
  }
}

function cardThatTellsTheWait(stored: Message[], { slug, outcome, off }: NextRunLine): Message | undefined {
  if (off || outcome?.status !== 'waiting') return undefined
  const card = latestWaitingCard(stored, slug)
  // A member may be held for its model without a run, after a card that waits on something else.
  const isAnotherWait =
    outcome.waitCode === 'model_unavailable' && card?.meta?.memberRun?.waitKey !== waitKeyOf(outcome)
  return isAnotherWait ? undefined : card
}

/** Only the member's newest card counts: what an older one waited on is over. */
function latestWaitingCard(stored: Message[], slug: string, skippedId?: string): Message | undefined {
  const card = stored.findLast(
    message => isMemberRunCard(message) && isOf(message, slug) && message.id !== skippedId,
  )
  return card?.meta?.final && card.meta.memberRun?.status === 'waiting' ? card : undefined
}

function retold(card: Message, text: string, seq: number): Message {
  const { memberWorkCard, memberRun } = card.meta ?? {}
  return {
    ...card,
    text,
    meta: {
      ...card.meta,
      memberWorkCard: memberWorkCard && { ...memberWorkCard, result: text },
      memberRun: memberRun && { ...memberRun, seq },
    },
  }
}

const isOf = ({ meta }: Message, slug: string) => meta?.memberRun?.slug === slug
