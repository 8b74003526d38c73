/**
 * How the result that an engine gives at the end of a turn meets the text that it has streamed. Most engines repeat the
 * whole answer, some only its last paragraph, some say something new. The two are only compared with each other: what an
 * answer says twice, it means twice.
 */
import { compactForm, comparable, isLooselySame } from './sameText'

export type Reconciled =
  | { decision: 'keep_stream' | 'replace' | 'append' }
  /** The result replaces all of the stream after `prefix`. */
  | { decision: 'replace_tail'; prefix: string }

interface Form {
  text: string
  compact: string
  letters: string
}

type Rule = (stream: Form, result: Form) => Reconciled | false

const keepStream: Reconciled = { decision: 'keep_stream' }
const replace: Reconciled = { decision: 'replace' }
const append: Reconciled = { decision: 'append' }

/** The first rule with an answer decides. */
const RULES: readonly Rule[] = [
  (_, result) => !result.compact && keepStream,
  (stream, result) => saysAgain(stream, result) && replace,
  (stream, result) => stream.compact.includes(result.compact) && keepStream,
  saysLastParagraphAgain,
  (stream, result) => isLooselySame(comparable(stream.text), comparable(result.text)) && replace,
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
      return formatReplyText(streamed)
    case 'replace':
      return formatReplyText(result)
    case 'append':
      return formatReplyText(`${streamed.trimEnd()}\n\n${formatReplyText(result)}`)
    case 'replace_tail':
      return formatReplyText(`${reconciled.prefix}\n\n${formatReplyText(result)}`)
  }
}

/** Cuts only the blank lines around the text. */
export const formatReplyText = (text: string): string => text.replace(/^\s*\n/, '').trimEnd()

/** The result repeats the whole stream. */
const saysAgain = (stream: Form, result: Form) =>
  result.compact.startsWith(stream.compact) ||
  (stream.letters.length >= 24 && result.letters.startsWith(stream.letters))

function saysLastParagraphAgain(stream: Form, result: Form): Reconciled | false {
  const start = stream.text.lastIndexOf('\n\n') + 1
  return (
    isLooselySame(comparable(stream.text.slice(start)), comparable(result.text)) && {
      decision: 'replace_tail',
      prefix: stream.text.slice(0, start).trimEnd(),
    }
  )
}

function formOf(raw: string): Form {
  const text = raw.trimEnd()
  return { text, compact: compactForm(text), letters: comparable(text).letters }
}
