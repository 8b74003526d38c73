/**
 * People think aloud. An idea that they put off in so many words stays in the transcript, and never becomes an answer,
 * an action or a job. These rules only veto such ideas; the judge decides the rest.
 */
import { listOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'

export interface AmbientIntent {
  captureOnly: boolean
  category: 'present_request' | 'deferred_idea' | 'uncertain'
  reason: string
}

export function classifyAmbientIntent(input: { line: unknown; previous_lines?: unknown }): AmbientIntent {
  const line = normalized(input.line)
  const deferral = lastDeferral(line)
  if (clausesOf(line).some(clause => isPresentRequest(clause, deferral))) {
    const wasDeferred = contextLines(input.previous_lines).some(earlier =>
      DEFERRALS.some(phrase => earlier.search(phrase) >= 0),
    )
    const reason = wasDeferred
      ? 'The latest line makes a request despite earlier speculation.'
      : 'A separate present request or question still needs judgment.'
    return { captureOnly: false, category: 'present_request', reason }
  }
  return deferral
    ? {
        captureOnly: true,
        category: 'deferred_idea',
        reason: 'Explicitly deferred idea with no separate present request.',
      }
    : {
        captureOnly: false,
        category: 'uncertain',
        reason: 'No clear deferral; use the existing intent judge.',
      }
}

/** A wake word asks for an answer. Only these verbs ask for lasting work. */
export function ambientWorkRequested(line: unknown): boolean {
  if (classifyAmbientIntent({ line }).captureOnly) return false
  return clausesOf(normalized(line)).some(({ text }) => WORK.test(text.replace(FILLERS, '')))
}

/** The last two lines before the judged one. */
export const contextLines = (lines: unknown): string[] =>
  listOf(lines)
    .flatMap(line => wordsOf(line) || [])
    .slice(-2)

const pattern = (source: string, flags = '') => new RegExp(source, `i${flags}`)
const anywhere = (words: string) => pattern(`\\b(?:${words})\\b`)
const atStart = (words: string) => pattern(`^(?:${words})\\b`)

const LEAD_INS =
  "please|go|go ahead and|let's|lets|can you|could you|would you|will you|i want you to|we need you to"
const ACTS = 'build|make|create|fix|implement|start|do|run|write|draft|send|research|open|play|pause|resume'
const KEEPS = 'save|log|remind|explain|describe|summarise|summarize|answer|tell me|show me'

const CUT = /[.!?;,]+|\b(?:but|instead|and then|then|and)\b/gi
const ADDRESS =
  /^(?:(?:hey|okay|ok) )?(?:nuvro voice|nuvro|maple|mapel|may pole|staple|make all|allons|alons)\b[ ,:-]*/i
const FILLERS = /^(?:(?:sure|yes|yeah|okay|ok|alright|so)\b *)+/i
const NEGATED = atStart("(?:please )?(?:do not|don't|cannot|can't|can not|not)")
const BRAINSTORM = /^(?:(?:can you|could you|can we|could we|let's|lets) )?just brainstorm/i
const QUESTION = atStart(
  'what|why|how|who|when|where|is|are|does|do you|can you|can we|could you|could we|would you|should we',
)
const REQUEST = atStart(`(?:(?:${LEAD_INS}) )?(?:${ACTS}|${KEEPS}|help me)`)
const KEEP = anywhere(`${KEEPS}|help me understand`)
const ACT = anywhere(ACTS)
const GO_AHEAD = /^(?:go for it|go ahead)$/i
const URGED = atStart("(?:please )?(?:go|let's|lets)")
const NOW = anywhere('now|today|right away')
const NOT_NOW = anywhere('not (?:for )?now')
const WORK = atStart(
  `(?:(?:${LEAD_INS}|why don't you|why dont you) )*(?:help me (?:to )?)?` +
    '(?:build|make|create|fix|implement|write|draft|research|save|log|remind|send|do)',
)

const DEFERRALS = [
  "(?:cannot|can't|can not) (?:start|build|make|do|implement)(?: [\\w'-]+){0,4} (?:right )?now",
  "(?:do not|don't) (?:start|build|make|do|implement|deploy)(?: [\\w'-]+){0,5} (?:yet|now)",
  'long(?:-| )term vision|just brainstorm(?:ing)?|only (?:an |a |)idea|maybe someday|not (?:for |)now',
].map(words => pattern(`\\b(?:${words.replaceAll(' ', '\\s+')})\\b`, 'g'))
const DENIED = /\b(?:not|isn't|don't|no longer) (?:(?:a|an|our) )?$/i

/** A part of a line, and where it starts. */
interface Span {
  text: string
  at: number
}

const wordsOf = (line: unknown) => String((isRecord(line) ? line.text : line) ?? '').trim()

const normalized = (line: unknown) => wordsOf(line).replaceAll('’', "'").replace(/\s+/g, ' ')

const lastDeferral = (line: string): Span | undefined =>
  DEFERRALS.flatMap(phrase => [...line.matchAll(phrase)])
    .map(found => ({ text: found[0], at: found.index }))
    .filter(({ at }) => !DENIED.test(line.slice(0, at)))
    .sort((one, other) => one.at - other.at)
    .at(-1)

function clausesOf(line: string): Span[] {
  const cuts = [...line.matchAll(CUT)]
  return [0, ...cuts.map(cut => cut.index + cut[0].length)]
    .map((at, index) => ({ at, text: line.slice(at, cuts[index]?.index).trim().replace(ADDRESS, '') }))
    .filter(({ text }) => text)
}

function isPresentRequest({ text, at }: Span, deferral: Span | undefined): boolean {
  if (NEGATED.test(text) || BRAINSTORM.test(text)) return false
  const [isRequest, isGoAhead, keeps] = [REQUEST.test(text), GO_AHEAD.test(text), KEEP.test(text)]
  if (QUESTION.test(text) && (!isRequest || keeps)) return true
  if (!isRequest && !isGoAhead) return false
  // Saving or explaining a postponed idea is useful work now.
  if (!deferral || keeps) return true
  if (!(URGED.test(text) || NOW.test(text)) || NOT_NOW.test(text)) return false
  if (at > deferral.at) return true
  if (/^long/i.test(deferral.text)) return NOW.test(text)
  // "Build the draft now, don't deploy yet" still asks for the draft.
  const putOff = /^(?:do not|don't) (\w+)/i.exec(deferral.text)?.[1]
  const asked = ACT.exec(text)?.[0]
  return !!putOff && !!asked && putOff.toLowerCase() !== asked.toLowerCase()
}
