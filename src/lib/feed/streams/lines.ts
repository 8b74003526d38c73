/**
 * The lines that the tool prints while it streams, as the events that a window gets. Releases of the tool name their
 * types differently, so these are matched loosely and the order of the tests matters.
 */
import { type Fields, hasText, numberOf, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { readReply } from '../cardActions'
import { errorCode, errorMessage, parseJsonObject } from '../tool/readLocal'

export type StreamEvent = { kind: string } & Fields

export const ANSWER_STOPPED = 'The answer stopped.'
const MEMBER_ERROR_MAX = 300

/** A member answers in a card's conversation. */
export function readTalkLine(text: string): StreamEvent | null {
  if (!text.trim()) return null
  const line = parseJsonObject(text)
  if (!line) return { kind: 'chunk', text: `${text}\n` }
  const type = firstWords(line.type, line.event, line.kind) ?? ''
  const [message, card] = [objectOf(line.message), objectOf(line.card)]
  const piece = line.text ?? line.delta ?? line.content

  if (type === 'choices' && Array.isArray(line.choices)) return { kind: 'choices', choices: line.choices }
  if (type === 'learned' && isRecord(line.note)) return { kind: 'learned', note: line.note }
  if (/chunk|delta|token|text/.test(type) && typeof piece === 'string') return { kind: 'chunk', text: piece }
  if (/revis|card/.test(type) && card) return { kind: 'revision', card }
  if (/saved|sent|person/.test(type) && message) return { kind: 'saved', message }
  if (/message|reply|answer/.test(type) && message) return { kind: 'reply', message }
  if (type.includes('error') || line.ok === false)
    return { kind: 'error', message: errorMessage(line) || ANSWER_STOPPED, ...errorCode(line) }
  if (/done|end|final/.test(type)) {
    const skipped = firstWords(line.reply_skipped, line.reply_error)
    return {
      kind: 'done',
      replyPending: line.reply_pending === true,
      message: objectOf(line.reply),
      card,
      skipped,
    }
  }
  if (message) return { kind: 'reply', message }
  return card && { kind: 'revision', card }
}

/** A member who was called on by name answers with a comment. */
export function readAskLine(text: string): StreamEvent | null {
  const line = parseJsonObject(text) ?? {}
  const [type, member, reply] = [trimmedTextOf(line.type), firstWords(line.member), readReply(line.reply)]

  if (type === 'error' || line.ok === false) {
    const { status, code } = recordOf(line.error)
    return {
      kind: 'error',
      status: numberOf(status) ?? 0,
      code: firstWords(code),
      message: errorMessage(line),
    }
  }
  if (type === 'saved') return reply && { kind: 'saved', reply }
  if (type === 'chunk' && typeof line.text === 'string') return { kind: 'chunk', text: line.text }
  if (type === 'waiting') return { kind: 'waiting', member, waitMs: numberOf(line.wait_ms) ?? 0 }
  if (type === 'done')
    return { kind: 'done', member, said: readReply(line.said), reply, card: objectOf(line.card) }
  return null
}

/** Members write new cards. `key` names the draft that a piece belongs to. */
export function readPingLine(text: string): StreamEvent | null {
  const line = parseJsonObject(text) ?? {}
  const type = (firstWords(line.type, line.event) ?? '').toLowerCase()
  const member = firstWords(line.member, recordOf(line.author).name)
  const [card, reason] = [objectOf(line.card), firstWords(line.reason)]
  const draft = { member, key: firstWords(line.temp_id, line.key, line.card_key, line.draft, card?.id) }
  const piece = [line.chunk, line.text].find(words => typeof words === 'string')

  if (type === 'card_merged') {
    const joined = hasText(line.joined) ? { id: line.joined.trim() } : null
    return { kind: 'card_done', ...draft, card: card ?? joined, merged: true }
  }
  if (type === 'card_visual_dropped') return { kind: 'visual', ...draft, visual: null }
  if (type === 'card_rewriting') return null
  if (/member.*(start|begin|think)/.test(type)) return { kind: 'member_started', member }
  if (/member.*(done|end|stop)/.test(type)) {
    const error = trimmedTextOf(line.error).slice(0, MEMBER_ERROR_MAX)
    return {
      kind: 'member_done',
      member,
      ...(error && { error }),
      ...(line.needs_sign_in === true && { needs_sign_in: true }),
    }
  }
  if (type === 'card_changed') return card && { kind: 'card_changed', member, card }
  if (/card.*(start|begin)/.test(type))
    return { kind: 'card_started', ...draft, cardKind: firstWords(line.kind) }
  if (/chunk|delta|text/.test(type) && piece !== undefined) {
    const field = ['why', 'body'].includes(textOf(line.field)) ? line.field : 'title'
    return { kind: 'chunk', ...draft, field, text: piece }
  }
  if (type.includes('visual') && isRecord(line.visual))
    return { kind: 'visual', ...draft, visual: line.visual }
  if (/card.*(drop|skip|fail)/.test(type)) return { kind: 'card_dropped', ...draft, reason }
  if (/card.*(done|end)/.test(type))
    return { kind: 'card_done', ...draft, card, merged: line.merged === true }
  if (type.includes('error') || line.ok === false)
    return { kind: 'error', member, message: errorMessage(line) }
  if (/^(done|end)$|ping.*done/.test(type))
    return { kind: 'done', pinged: numberOf(line.pinged) ?? 0, reason }
  return null
}

const firstWords = (...values: unknown[]) => values.find(hasText)?.trim() ?? null

const objectOf = (value: unknown) => (isRecord(value) ? value : null)
