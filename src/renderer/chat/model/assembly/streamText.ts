/** The text of a reply, as it grows. */
import type { Message, MessagePart } from '../../../../types'
import { uniqueId } from './uniqueId'

type TextPart = Extract<MessagePart, { type: 'text' }>

/** What has to be remembered of one reply's stream. It goes away with the turn; what is shown is in the message. */
export interface StreamMemory {
  /** The part that grows. Any other last part means that the message was changed in another way meanwhile. */
  part?: TextPart
  /** The message's text before that part. */
  before: string
  /** White space that came with no word yet. */
  carried: string
}

export const newStreamMemory = (): StreamMemory => ({ before: '', carried: '' })

/** Adds one piece of streamed text, as it came. Costs the same however long the reply is already. */
export function appendStreamText(message: Message, piece: string, memory: StreamMemory): Message {
  if (!piece) return message
  const parts = message.parts ?? []
  const last = parts.at(-1)
  if (last?.type === 'text') {
    if (last !== memory.part) memory.before = spaced(textOfParts(parts.slice(0, -1)))
    return withLastPart(message, memory, parts.slice(0, -1), { ...last, text: last.text + piece })
  }
  const start = memory.carried + piece
  const hasWords = /\S/.test(piece)
  memory.carried = hasWords ? '' : start
  if (!hasWords) return message
  memory.before = spaced(message.text ?? '')
  return withLastPart(message, memory, parts, newTextPart(parts, withoutLeadingLines(start)))
}

/** Sets the whole text. Tool parts stay where they are, and so does the text before them as far as it is the same. */
export function setAssistantText(message: Message, text: string): Message {
  const parts = message.parts ?? []
  const lastText = parts.findLastIndex(isText)
  if (lastText < 0) return { ...message, text, parts: text ? [...parts, newTextPart(parts, text)] : parts }

  let rest = text
  let isSame = true
  const kept = parts.flatMap((part, index): MessagePart[] => {
    if (part.type !== 'text') return [part]
    if (index === lastText) return rest ? [part.text === rest ? part : { ...part, text: rest }] : []
    const trimmed = part.text.trim()
    isSame &&= trimmed !== '' && rest.startsWith(trimmed) && /^(?:\s|$)/.test(rest.slice(trimmed.length))
    if (!isSame) return []
    rest = withoutLeadingLines(rest.slice(trimmed.length))
    return [part]
  })
  return { ...message, text, parts: kept }
}

/** Sets the whole text. What it adds to the old text comes after all other parts, also after tools. */
export function growTo(message: Message, text: string): Message {
  const { parts = [] } = message
  const old = message.text?.trimEnd() ?? ''
  if (text === message.text) return message
  if (!old || parts.at(-1)?.type !== 'tool' || !text.startsWith(old)) return setAssistantText(message, text)
  const added = withoutLeadingLines(text.slice(old.length))
  return { ...message, text, parts: added ? [...parts, newTextPart(parts, added)] : parts }
}

const textOfParts = (parts: readonly MessagePart[]): string =>
  parts
    .filter(isText)
    .map(part => part.text)
    .filter(Boolean)
    .join('\n\n')

const isText = (part: MessagePart): part is TextPart => part.type === 'text'

/** The first line keeps its indentation, which may mean code. */
const withoutLeadingLines = (text: string) => text.replace(/^\s*\n/, '')

const spaced = (text: string) => text && `${text}\n\n`

function withLastPart(
  message: Message,
  memory: StreamMemory,
  others: MessagePart[],
  part: TextPart,
): Message {
  memory.part = part
  return { ...message, parts: [...others, part], text: memory.before + part.text }
}

const newTextPart = (parts: readonly MessagePart[], text: string): TextPart => ({
  id: uniqueId('text', parts),
  type: 'text',
  text,
})
