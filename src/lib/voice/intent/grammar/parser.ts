/** A parser is one row of data: the kind of action that it yields, what it accepts and what it refuses. */
import type { VoiceDesktopActionBasePayload, VoiceDesktopActionKind } from '../../../../types'
import { type Captures, capturesOf, mentions, opensWith } from './phrase'
import { moreThanAsked, notARequest, openings } from './refusals'

/** Undefined leaves the sentence to the next parser; `stop` keeps it from all of them. */
export type Parser = (sentence: string, now: Date) => VoiceDesktopActionBasePayload | 'stop' | undefined

export interface Heard {
  sentence: string
  /** The text captured for the field that is being read. */
  captured: string
  now: Date
}

/** Reads one field. `null` declines the sentence; `undefined` leaves an optional field out. */
export type Reader<Value> = (heard: Heard) => Value | null

export interface Rule<Fields = object> {
  /** Phrases that must all be mentioned, in any order. */
  needs?: string[]
  /** Phrasings of which one must open the request. The first that fits gives the captures. */
  says?: string[]
  /** Phrases of which none may be mentioned. */
  refuses?: string[]
  /** A condition that phrases can't express. */
  when?: (sentence: string) => boolean
  isUnguarded?: boolean
  /** Takes free text from the sentence without a capture, so any words may occur in it. */
  isFree?: boolean
  fields?: { [Name in keyof Fields]: Reader<Fields[Name]> }
}

type FieldsOf<Kind, Payload = VoiceDesktopActionBasePayload> = Payload extends { kind: infer Kinds }
  ? Kind extends Kinds
    ? Omit<Payload, 'kind'>
    : never
  : never

export function parser<Kind extends VoiceDesktopActionKind>(kind: Kind, rule: Rule<FieldsOf<Kind>>): Parser {
  const match = matcherOf(rule)
  const readers = Object.entries<Reader<unknown>>(rule.fields ?? {})
  return (sentence, now) => {
    const captures = match(sentence)
    if (!captures) return undefined
    const payload: Record<string, unknown> = { kind }
    for (const [name, read] of readers) {
      const value = read({ sentence, captured: captures[name] ?? '', now })
      if (value === null) return undefined
      if (value !== undefined) payload[name] = value
    }
    return payload as VoiceDesktopActionBasePayload
  }
}

/** Stops a sentence that an earlier parser has declined, so that no looser one misreads it. */
export function stopAt(rule: Omit<Rule, 'fields'>): Parser {
  const match = matcherOf({ ...rule, isUnguarded: true })
  return sentence => (match(sentence) ? 'stop' : undefined)
}

/** Only these parsers may take a sentence with this opening, whatever its rest sounds like. */
export function reserve(opening: string, ...parsers: Parser[]): Parser {
  return (sentence, now) => {
    if (!mentions(sentence, `^(${opening})`)) return undefined
    for (const parse of parsers) {
      const payload = parse(sentence, now)
      if (payload) return payload
    }
    return 'stop'
  }
}

/** Returns the key of the first row whose phrase is mentioned. */
export function lookUp<Key extends string>(table: Record<Key, string>) {
  const keys = Object.keys(table) as Key[]
  return ({ sentence }: Pick<Heard, 'sentence'>): Key | null =>
    keys.find(key => mentions(sentence, table[key])) ?? null
}

export function asksToCopy(sentence: string): boolean {
  return mentions(sentence, 'copy') || (mentions(sentence, 'put') && mentions(sentence, 'clipboard'))
}

function matcherOf({ needs = [], says, refuses = [], when, isUnguarded, isFree }: Omit<Rule, 'fields'>) {
  const conditions = says || isUnguarded ? needs : [...needs, openings]
  const takesWords = isFree || says?.some(phrasing => phrasing.includes('<'))
  const refusals = isUnguarded ? refuses : [...notARequest, ...(takesWords ? [] : moreThanAsked), ...refuses]
  return (sentence: string): Captures | undefined => {
    const isMentioned = (phrase: string) => mentions(sentence, phrase)
    if (!conditions.every(isMentioned)) return undefined
    const captures = says ? firstFit(sentence, says) : {}
    // The long lists are tried last, as few sentences get this far.
    if (!captures || refusals.some(isMentioned) || when?.(sentence) === false) return undefined
    return captures
  }
}

function firstFit(sentence: string, phrasings: string[]): Captures | undefined {
  for (const phrasing of phrasings) {
    const captures = opensWith(sentence, phrasing) && capturesOf(sentence, phrasing)
    if (captures) return captures
  }
  return undefined
}
