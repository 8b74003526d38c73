/** Finds phrases, as `notation.ts` describes them, in a sentence without double blanks. */
import { collapseSpaces } from '../../../base/text/plainText'
import { entryOf, perPhrase, tokensOf } from './notation'
import { mayMention } from './wordCheck'

export type Captures = Record<string, string | undefined>

export function mentions(sentence: string, phrase: string): boolean {
  return mayMention(sentence, phrase) && sentence.search(expressionOf(phrase)) >= 0
}

/** The words of the phrase's first match. */
export function firstMention(sentence: string, phrase: string): string | undefined {
  return sentence.match(expressionOf(phrase))?.[0].trim()
}

/** Takes out every mention of each phrase, one phrase after the other. */
export function removeMentions(text: string, ...phrases: string[]): string {
  return phrases.reduce((rest, phrase) => collapseSpaces(rest.replace(expressionOf(phrase), ' ')), text)
}

/**
 * Whether the request begins with the phrase: "users click the save button" only tells of one. No other noun may follow
 * its last one: "copy the project path logic".
 */
export function opensWith(sentence: string, phrase: string): boolean {
  if (!mayMention(sentence, phrase)) return false
  if (phrase.includes('<')) return sentence.search(capturingExpressionsOf(phrase).head) === 0
  const [found] = sentence.matchAll(expressionOf(phrase))
  if (found?.index !== 0) return false
  const rest = sentence.slice(found[0].length)
  return !/^\w/.test(rest) || mentions(rest, '^(FOLLOWER)')
}

/** What the phrase captured, if it fits. A capture is never first or inside brackets. */
export function capturesOf(sentence: string, phrase: string): Captures | undefined {
  if (!phrase.includes('<')) return mentions(sentence, phrase) ? {} : undefined
  if (!mayMention(sentence, phrase)) return undefined
  const { head, tail, whole } = capturingExpressionsOf(phrase)
  // A capture can swallow any later start, so only the first start is tried, and only if the tail matches anywhere.
  // That keeps the time linear where a plain search would be cubic.
  const start = sentence.search(head)
  if (start < 0 || !tail.test(sentence)) return undefined
  whole.lastIndex = start
  return whole.exec(sentence)?.groups
}

const expressionOf = perPhrase(phrase => new RegExp(`\\b(?:${sourceOf(phrase)})`, 'gi'))

const capturingExpressionsOf = perPhrase(phrase => {
  const pieces = phrase.split(/<[\w:]+>/)
  return {
    head: new RegExp(`\\b${sourceOf(pieces[0]!)}(?<= )`, 'i'),
    tail: new RegExp(`(?:(?<= )|$)${sourceOf(pieces.at(-1)!)}`, 'i'),
    whole: new RegExp(sourceOf(phrase), 'iy'),
  }
})

const signs: Record<string, string> = {
  '|': '|',
  '(': '(?:',
  ')': ')',
  '[': '(?:',
  ']': ')?',
  '{not': '(?! ?(?:',
  '}': '))',
  '^': '^',
  $: '$',
  '$.': '[?.!]*$',
}

/** Each word includes the space after it, so optional words need no care. */
function sourceOf(phrase: string): string {
  return tokensOf(phrase)
    .map(token => {
      if (token.startsWith('<')) return captureSource(token)
      if (/^[A-Z]/.test(token)) return entrySource(token)
      return signs[token] ?? `${token.replaceAll('~', '[ -]?')}\\b ?`
    })
    .join('')
}

function captureSource(token: string): string {
  const [name, size] = token.slice(1, -1).split(':')
  return `(?<= )(?<${name}>${size === 'word' ? '\\S' : '.'}+?)(?: |$|(?<![?.!])(?=[?.!]+$))`
}

function entrySource(name: string): string {
  const entry = entryOf(name)
  return typeof entry === 'string' ? `(?:${sourceOf(entry)})` : `(?:${entry.source})\\b ?`
}
