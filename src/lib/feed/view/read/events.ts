/** The pieces of the three streams. A piece that can't be read is null. */
import { type Fields, numberOf, recordOf } from '../../../base/json/fields'
import { normalizeFeedCard } from './card'
import { normalizeFeedMessage, normalizeFeedNote, normalizeFeedReply, normalizeTalkChoices } from './comments'
import { oneOf, text } from './rules'
import { normalizeFeedVisual } from './visual'

export type FeedTalkEvent = NonNullable<ReturnType<typeof normalizeTalkEvent>>
export type FeedAskEvent = NonNullable<ReturnType<typeof normalizeAskEvent>>
export type FeedPingEvent = NonNullable<ReturnType<typeof normalizePingEvent>>

export function normalizeTalkEvent(raw: Fields) {
  const message = normalizeFeedMessage(raw.message)
  const card = normalizeFeedCard(raw.card)
  const { kind } = raw
  switch (kind) {
    case 'chunk':
      return typeof raw.text === 'string' ? { kind, text: raw.text } : null
    case 'saved':
    case 'reply':
      return message && { kind, message }
    case 'revision':
      return card && { kind, card }
    case 'choices':
      return { kind, choices: normalizeTalkChoices(raw.choices) }
    case 'learned': {
      const learned = normalizeFeedNote(raw.note)
      return learned && { kind, learned }
    }
    case 'done':
      return { kind, replyPending: raw.replyPending === true, message, card, skipped: text(raw.skipped) }
    case 'error':
      return { kind, message: text(raw.message) ?? 'The answer stopped.', code: text(raw.code) ?? undefined }
    default:
      return null
  }
}

export function normalizeAskEvent(raw: Fields) {
  const reply = normalizeFeedReply(raw.reply)
  const { kind } = raw
  switch (kind) {
    case 'saved':
      return reply && { kind, reply }
    case 'chunk':
      return typeof raw.text === 'string' ? { kind, text: raw.text } : null
    case 'waiting':
      return { kind }
    case 'done':
      return { kind, said: normalizeFeedReply(raw.said), reply, card: normalizeFeedCard(raw.card) }
    case 'error':
      return {
        kind,
        status: numberOf(raw.status) ?? 0,
        code: text(raw.code),
        message: text(raw.message) ?? '',
      }
    default:
      return null
  }
}

export function normalizePingEvent(raw: Fields) {
  const member = text(raw.member)
  /** Names the card that is being written. */
  const key = text(raw.key)
  const { kind } = raw
  switch (kind) {
    case 'member_started':
      return { kind, member }
    case 'member_done':
      return { kind, member, error: text(raw.error), needsSignIn: raw.needs_sign_in === true }
    case 'card_started':
      return { kind, member, key, note: raw.cardKind === 'post' || raw.cardKind === 'ask' }
    case 'card_changed': {
      const card = normalizeFeedCard(raw.card)
      return card && { kind, card }
    }
    case 'chunk': {
      const field = oneOf(['why', 'body'], raw.field) ?? ('title' as const)
      return typeof raw.text === 'string' ? { kind, member, key, field, text: raw.text } : null
    }
    case 'visual':
      return { kind, member, key, visual: normalizeFeedVisual(raw.visual) }
    case 'card_done':
      return { kind, member, key, cardId: text(recordOf(raw.card).id), merged: raw.merged === true }
    case 'card_dropped':
      return { kind, member, key, reason: text(raw.reason) }
    case 'error':
      return { kind, member, message: text(raw.message) ?? '' }
    case 'done':
      return { kind, pinged: numberOf(raw.pinged) ?? 0, reason: text(raw.reason) }
    default:
      return null
  }
}
