/**
 * The text of a reply, as it grows. Some engines stream words with their spaces, others bare words: as long as no space
 * has come, one is set wherever two words would run together, and taken back when the engine turns out to send its own.
 */
import type { Message, MessagePart } from '../../../../types'
import { uniqueId } from './uniqueId'

type TextPart = Extract<MessagePart, { type: 'text' }>

/** What has to be remembered of one reply's stream. It goes away with the turn; what is shown is in the message. */
export interface StreamMemory {
  bringsSpaces: boolean
  /** The part that grows. Any other last part means that the message was changed in another way meanwhile. */
  part?: TextPart
  /** The pieces of that part as they came. */
  pieces: string
  /** How the last piece ended. */
  ending: string
  /** The message's text before that part. */
  before: string
  /** Whitespace that came with no word yet. */
  carried: string
}

export const newStreamMemory = (): StreamMemory => ({
  bringsSpaces: false,
  pieces: '',
  ending: '',
  before: '',
  carried: '',
})

/** Adds one piece of streamed text. Costs the same however long the reply is already. */
export function appendStreamText(
  message: Message,
  piece: string,
  memory: StreamMemory = newStreamMemory(),
): Message {
  if (!piece) return message
  const parts = message.parts ?? []
  const last = parts.at(-1)
  const grown = last?.type === 'text' ? last : undefined
  if (grown && grown !== memory.part) resume(memory, parts, grown)

  const isFirstSpace = !memory.bringsSpaces && /\s/.test(piece)
  if (isFirstSpace) memory.bringsSpaces = true

  if (!grown) {
    const start = memory.carried + piece
    const hasWords = /\S/.test(piece)
    memory.carried = hasWords ? '' : start
    if (!hasWords) return message
    return withLastPart(message, memory, parts, start.replace(/^\s*\n/, ''), piece)
  }
  if (memory.bringsSpaces && !isFirstSpace)
    return withLastPart(message, memory, parts, grown.text + piece, piece)
  memory.pieces += piece
  const text = isFirstSpace ? memory.pieces : grown.text + spaceBetween(memory.ending, piece) + piece
  return withLastPart(message, memory, parts, text, piece)
}

/** Sets the whole text. Tool parts stay where they are, and so does the text before them as far as it is the same. */
export function setAssistantText(message: Message, text: string): Message {
  const parts = message.parts ?? []
  const lastText = parts.findLastIndex(isText)
  if (lastText < 0) return { ...message, text, parts: text ? [...parts, newTextPart(parts, text)] : parts }

  let rest = text
  let isSame = true
  const kept = parts.flatMap((part, place): MessagePart[] => {
    if (part.type !== 'text') return [part]
    if (place === lastText) return rest ? [part.text === rest ? part : { ...part, text: rest }] : []
    const told = part.text.trim()
    isSame &&= told !== '' && rest.startsWith(told) && /^(?:\s|$)/.test(rest.slice(told.length))
    if (!isSame) return []
    rest = rest.slice(told.length).trimStart()
    return [part]
  })
  return { ...message, text, parts: kept }
}

/** The message with this text. What only adds to the old text comes after everything that is there, tools as well. */
export function growTo(message: Message, text: string): Message {
  const old = message.text ?? ''
  if (text === old) return message
  // Saved by an earlier version.
  if (old && !message.parts?.length) return { ...message, text, parts: [newTextPart([], text)] }
  if (!text.startsWith(old)) return setAssistantText(message, text)
  const asItIs: StreamMemory = { ...newStreamMemory(), bringsSpaces: true }
  return { ...appendStreamText(message, text.slice(old.length), asItIs), text }
}

const textOfParts = (parts: readonly MessagePart[]): string =>
  parts
    .filter(isText)
    .map(part => part.text)
    .filter(Boolean)
    .join('\n\n')

const isText = (part: MessagePart): part is TextPart => part.type === 'text'

function resume(memory: StreamMemory, parts: readonly MessagePart[], part: TextPart): void {
  const before = textOfParts(parts.slice(0, -1))
  Object.assign(memory, {
    part,
    pieces: part.text,
    ending: part.text.slice(-2),
    before: before && `${before}\n\n`,
  })
}

function withLastPart(
  message: Message,
  memory: StreamMemory,
  parts: MessagePart[],
  text: string,
  piece: string,
): Message {
  const last = parts.at(-1)
  const isNew = last?.type !== 'text'
  const part = isNew ? newTextPart(parts, text) : { ...last, text }
  if (isNew) {
    const before = message.text ?? ''
    Object.assign(memory, { pieces: text, before: before && `${before}\n\n` })
  }
  memory.part = part
  memory.ending = piece.slice(-2)
  return { ...message, parts: isNew ? [...parts, part] : parts.with(-1, part), text: memory.before + text }
}

const newTextPart = (parts: readonly MessagePart[], text: string): TextPart => ({
  id: uniqueId('text', parts),
  type: 'text',
  text,
})

/** Scripts that set no spaces between words, with the punctuation that they share. */
const UNSPACED = ['Han', 'Hira', 'Kana', 'Thai', 'Laoo', 'Khmr', 'Mymr', 'Tibt']
  .map(script => `\\p{scx=${script}}`)
  .concat('\\uff00-\\uff60')
  .join('')
const STARTS_WORD = new RegExp(`^(?![${UNSPACED}])[\\p{L}\\p{N}]`, 'u')
/** What the next word follows directly: whitespace, openings, and signs that stand inside words and code. */
const HOLDS_NEXT_WORD = new RegExp(`[\\s${UNSPACED}\\-/\\\\'"‘“(\\[{<@#$_\`*~=&|+]$`, 'u')

/** `ending` is the end of the text only: looking through all of it for every word would take its time. */
const spaceBetween = (ending: string, piece: string): '' | ' ' =>
  STARTS_WORD.test(piece) && !HOLDS_NEXT_WORD.test(ending) ? ' ' : ''
