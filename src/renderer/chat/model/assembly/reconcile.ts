/**
 * How the result that an engine gives at the end of a turn meets the text that it has streamed. Most engines repeat the
 * whole answer, some only its last paragraph, some say something new.
 */

import { collapseSpaces } from '../../../../lib/base/text/plainText'
import { splitCode } from './code'
import { compactForm, comparable, isLooselySame } from './sameText'

export type Reconciled =
  | { decision: 'keep_stream' | 'replace' | 'append' }
  /** The result stands in for the end of the stream, after `prefix`. */
  | { decision: 'replace_tail'; prefix: string }

interface Form {
  text: string
  collapsed: string
  compact: string
  letters: string
}

type Rule = (stream: Form, result: Form) => Reconciled | false

const keepStream: Reconciled = { decision: 'keep_stream' }
const replace: Reconciled = { decision: 'replace' }
const append: Reconciled = { decision: 'append' }

/** In this order; the first that answers decides. */
const RULES: readonly Rule[] = [
  (_, result) => !result.compact && keepStream,
  stream => !stream.compact && replace,
  (stream, result) => (stream.collapsed === result.collapsed || stream.compact === result.compact) && replace,
  (stream, result) => isTiny(stream) && goesOn(stream, result) && keepStream,
  (stream, result) => (saysAgainWithSpaces(stream, result) || saysInFull(stream, result)) && replace,
  (stream, result) =>
    (stream.text.includes(result.text) || stream.collapsed.includes(result.collapsed)) && keepStream,
  (stream, result) =>
    stream.compact.length > result.compact.length &&
    stream.compact.endsWith(result.compact) && {
      decision: 'replace_tail',
      prefix: withoutLastLetters(stream.text, result.compact.length),
    },
  saysLastParagraphAgain,
  (stream, result) => isLooselySame(comparable(stream.text), comparable(result.text)) && replace,
  () => append,
]

export function reconcileStreamWithResult(streamed: string, result: string): Reconciled {
  const [stream, end] = [formOf(streamed), formOf(result)]
  for (const rule of RULES) {
    const decided = rule(stream, end)
    if (decided) return decided
  }
  return append
}

/** The final text of a reply. */
export function mergeStreamWithResult(streamed: string, result: string): string {
  const reconciled = reconcileStreamWithResult(streamed, result)
  switch (reconciled.decision) {
    case 'keep_stream':
      return asStreamed(streamed)
    case 'replace':
      return formatReplyText(result)
    case 'append':
      return joined(asStreamed(streamed), formatReplyText(result))
    case 'replace_tail':
      return joined(asStreamed(reconciled.prefix), formatReplyText(result))
  }
}

/** At most one blank line between paragraphs, none around the text; code keeps its own. */
export function formatReplyText(text: string): string {
  return splitCode(text.replace(/\r\n?/g, '\n'))
    .map((piece, place) => (place % 2 === 0 ? piece.replace(/\n(?:[ \t]*\n){2,}/g, '\n\n') : piece))
    .join('')
    .replace(/^(?:[ \t]*\n)+/, '')
    .trimEnd()
}

/** Words without the spaces between them. */
export const isRunTogetherText = (text: string): boolean =>
  text.length > 12 && text.length - compactForm(text).length < text.length * 0.05

/** Text with paragraphs was seen as it is, and doesn't move any more. */
const asStreamed = (text: string) => (/\n[ \t]*\n/.test(text) ? text : formatReplyText(text))

const joined = (before: string, after: string) => (before.trim() ? `${before}\n\n${after}` : after)

const isTiny = (stream: Form) => stream.compact.length <= 4

const goesOn = (stream: Form, result: Form) =>
  result.compact.length > stream.compact.length && result.compact.startsWith(stream.compact)

const saysAgainWithSpaces = (stream: Form, result: Form) =>
  isRunTogetherText(stream.text) &&
  (stream.compact.includes(result.compact) || result.compact.includes(stream.compact))

const saysInFull = (stream: Form, result: Form) =>
  !isTiny(stream) &&
  result.compact.length > stream.compact.length &&
  (result.compact.startsWith(stream.compact) ||
    (stream.letters.length >= 24 && result.letters.startsWith(stream.letters)))

function saysLastParagraphAgain(stream: Form, result: Form): Reconciled | false {
  const paragraphs = stream.text
    .split(/\n{2,}/)
    .map(paragraph => paragraph.trim())
    .filter(Boolean)
  const last = paragraphs.pop() ?? ''
  return (
    isLooselySame(comparable(last), comparable(result.text)) && {
      decision: 'replace_tail',
      prefix: paragraphs.join('\n\n'),
    }
  )
}

function withoutLastLetters(text: string, count: number): string {
  let end = text.length
  for (let left = count; left > 0; end--) if (/\S/.test(text[end - 1]!)) left--
  return text.slice(0, end).trimEnd()
}

function formOf(raw: string): Form {
  const text = raw.replace(/\r\n?/g, '\n').trim()
  return {
    text,
    collapsed: collapseSpaces(text),
    compact: compactForm(text),
    letters: comparable(text).letters,
  }
}
