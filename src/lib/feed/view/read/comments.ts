/** What is said on a card, and what comes of it. */
import { listOf, recordOf, trimmedTextOf } from '../../../base/json/fields'
import {
  DISCUSSION_STATUSES,
  type FeedDiscussion,
  type FeedDiscussionPick,
  type FeedMessage,
  type FeedNote,
  type FeedOutcome,
  type FeedReaction,
  type FeedReply,
  type FeedTalkChoice,
  type FeedWork,
  LONG_TEXT_MAX,
  PICK_STATUSES,
  REACTIONS,
  REPLY_KINDS,
  WORK_STATUSES,
} from '../records'
import { author, count, cut, each, firstOf, oneOf, text } from './rules'

export function normalizeFeedReply(value: unknown, index = 0): FeedReply | null {
  const raw = recordOf(value)
  const words = cut(raw.text, LONG_TEXT_MAX)
  if (!words) return null
  return {
    id: text(raw.id) ?? `reply-${index}`,
    author: author(raw.author),
    text: words,
    at: trimmedTextOf(raw.at),
    kind: oneOf(REPLY_KINDS, raw.kind),
    source: cut(raw.source, 120),
    poweredBy: cut(raw.powered_by, 60),
  }
}

export const normalizeFeedReactions = (value: unknown): FeedReaction[] =>
  each(value, reactionOf).sort((a, b) => REACTIONS.indexOf(a.emoji) - REACTIONS.indexOf(b.emoji))

export function normalizeFeedOutcome(value: unknown): FeedOutcome | null {
  const raw = recordOf(value)
  const answer = cut(raw.answer, LONG_TEXT_MAX)
  const next = cut(raw.next, 240)
  if (!answer || !next) return null
  const { name, type } = author(raw.owner)
  const after = raw.after ? author(raw.after) : null
  const needs = recordOf(raw.needs_you)
  const question = text(needs.question)
  return {
    replyId: text(raw.reply_id),
    by: author(raw.by).name,
    answer,
    next,
    owner: { name, type },
    after: after?.type === 'agent' ? after.name : null,
    needsYou: question
      ? { question, choices: each(needs.choices, choice => cut(choice, 60)).slice(0, 3) }
      : null,
    decided: cut(raw.decided, 200),
  }
}

export function normalizeFeedDiscussion(value: unknown): FeedDiscussion | null {
  const raw = recordOf(value)
  const status = oneOf(DISCUSSION_STATUSES, raw.status)
  if (!status) return null
  return {
    status,
    round: count(raw.round),
    roundsMax: count(raw.rounds_max),
    picks: each(raw.picks, pickOf).slice(0, 2),
    message: cut(raw.message, 300),
    queued: raw.queued === true,
    canRetry: raw.can_retry === true,
    updatedAt: text(raw.updated_at),
  }
}

export function normalizeFeedWork(value: unknown): FeedWork | null {
  const raw = recordOf(value)
  const [id, replyId, member] = [raw.id, raw.reply_id, raw.member].map(text)
  const status = oneOf(WORK_STATUSES, raw.status)
  if (!id || !replyId || !member || !status) return null
  return {
    id,
    replyId,
    member,
    status,
    message: cut(raw.message, 300),
    progress: cut(raw.progress, 200),
    cardId: text(raw.card_id),
    resultCardId: text(raw.result_card_id),
    canRetry: raw.can_retry === true,
    nextOwner: /^(?:agent|user):[^\s:]+$/.exec(trimmedTextOf(raw.next_owner))?.[0] ?? null,
    nextOwnerName: text(raw.next_owner_name),
    nextAction: text(raw.next_action),
    receiptState: text(raw.receipt_state),
    acceptedAt: text(raw.accepted_at),
    contextText: text(raw.context_text),
    routedVia: cut(raw.routed_via, 40),
  }
}

export function normalizeFeedMessage(value: unknown): FeedMessage | null {
  const raw = recordOf(value)
  const id = idOf(raw.id)
  const words = text(raw.text)
  if (!id || !words) return null
  return {
    id,
    from: author(raw.from),
    text: words,
    at: trimmedTextOf(raw.at),
    choices: normalizeTalkChoices(raw.choices),
  }
}

export const normalizeTalkChoices = (value: unknown): FeedTalkChoice[] =>
  each(value, choice => {
    const raw = recordOf(choice)
    const id = idOf(raw.id)
    const label = firstOf(raw.label, raw.text)
    return id && label ? { id, label } : null
  })

export function normalizeFeedNote(value: unknown): FeedNote | null {
  const raw = recordOf(value)
  const id = idOf(raw.id)
  const line = firstOf(raw.line, raw.text)
  return id && line ? { id, line } : null
}

const idOf = (value: unknown) => (typeof value === 'number' ? String(value) : text(value))

function reactionOf(value: unknown): FeedReaction | null {
  const raw = recordOf(value)
  const emoji = oneOf(REACTIONS, raw.emoji)
  const total = Math.max(count(raw.count), listOf(raw.by).length)
  if (!emoji || total === 0) return null
  const names = each(raw.by, person => text(recordOf(person).name)).slice(0, 12)
  return { emoji, count: total, names, mine: raw.mine === true }
}

function pickOf(value: unknown): FeedDiscussionPick | null {
  const raw = recordOf(value)
  const member = text(raw.member)
  const status = oneOf(PICK_STATUSES, raw.status)
  return member && status ? { member, angle: cut(raw.angle, 160), status, error: cut(raw.error, 300) } : null
}
