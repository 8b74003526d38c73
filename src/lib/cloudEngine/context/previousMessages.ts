import type { ChatTurnText } from '../../../types'
import { listOf, recordOf } from '../../base/json/fields'
import { sanitizeJsonText } from '../../base/json/sanitizeJsonText'

const NUVRO2_CHAT_HISTORY_MESSAGE_LIMIT = 20
/** The window brings the last answer whole, up to 12,000 characters and the mark of the cut. */
const NUVRO2_CHAT_HISTORY_PER_MESSAGE_CHAR_LIMIT = 12_100
const NUVRO2_CHAT_HISTORY_TOTAL_CHAR_BUDGET = 48_000

/** As much of the chat's end as a turn takes along, the oldest first. */
export function normalizeNuvro2PreviousMessages(given: unknown): ChatTurnText[] {
  const messages = listOf(given)
    .map(recordOf)
    .flatMap(({ role, content }): ChatTurnText[] =>
      role === 'user' || role === 'assistant' ? [{ role, content: shortened(content) }] : [],
    )
    .filter(({ content }) => content)
    .slice(-NUVRO2_CHAT_HISTORY_MESSAGE_LIMIT)
  const totalLength = () => messages.reduce((sum, { content }) => sum + content.length, 0)
  while (totalLength() > NUVRO2_CHAT_HISTORY_TOTAL_CHAR_BUDGET) messages.shift()
  return messages
}

/** Indents stay: code lives by them. Mended last: the cut may fall into a character. */
const shortened = (content: unknown): string =>
  sanitizeJsonText(
    String(content ?? '')
      .replace(/(\S)[ \t]+/g, '$1 ')
      .trim()
      .slice(0, NUVRO2_CHAT_HISTORY_PER_MESSAGE_CHAR_LIMIT),
  )
