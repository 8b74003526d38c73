/** Reads the desktop orb's turn from a model's reply. */
import type { OrbHandoff } from '../../../types'
import { type Refusal, refuse } from '../../base/answers'
import { trimmedTextOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import { lineStart } from '../../base/text/plainText'

export interface OrbChoice {
  label: string
  /** Sent as the person's words when they pick it. */
  message: string
}

export interface OrbTurn {
  text: string
  /** The sources that support it. */
  basis?: string
  /** A short draft. */
  artifact?: string
  choices: OrbChoice[]
  handoff?: OrbHandoff
}

export interface OrbTurnRules {
  /** The slugs that can take a handoff. Undefined allows any. */
  roster?: readonly string[]
  /** The person asked for directions, not for work. */
  discovery?: boolean
}

export const OPENING_WORDS = '(opened the Orb, nothing typed yet)'

export const cleanOrbText = (value: unknown, longest: number): string => lineStart(value, longest)

export const isOrbDiscoveryRequest = (words: string): boolean =>
  /what is (?:the |our )?next best move|fresh look:|what matters most right now|opened the orb/i.test(words)

/** Drops an invalid handoff, and keeps the turn. */
export function parseOrbTurn(reply: string, rules: OrbTurnRules = {}): { ok: true; turn: OrbTurn } | Refusal {
  if (Array.isArray(jsonOf(unfenced(reply)))) return refuse('The Orb reply was not an object.')
  const json = extractOrbTurnJson(reply)
  if (!json) return refuse('The Orb reply had no turn JSON.')
  const raw = jsonOf(json)
  if (!isRecord(raw)) return refuse('The Orb reply JSON did not parse.')
  const text = cleanOrbText(raw.text, 420)
  if (!text) return refuse('The Orb reply had no thought.')
  if (!Array.isArray(raw.choices) || raw.choices.length < 2 || raw.choices.length > 4)
    return refuse('The Orb needs two to four clear choices.')

  const choices: OrbChoice[] = []
  for (const entry of raw.choices) {
    if (!isRecord(entry)) return refuse('The Orb choice was incomplete.')
    const choice = { label: cleanOrbText(entry.label, 48), message: cleanOrbText(entry.message, 600) }
    const isNew = (field: keyof OrbChoice) =>
      choice[field] && choices.every(other => other[field].toLowerCase() !== choice[field].toLowerCase())
    if (!isNew('label') || !isNew('message')) return refuse('The Orb choices must be complete and different.')
    choices.push(choice)
  }
  const artifact = trimmedTextOf(raw.artifact).slice(0, 1200)
  const basis = cleanOrbText(raw.basis, 1200)
  const handoff = handoffOf(raw.handoff, rules)
  return {
    ok: true,
    turn: {
      text,
      choices,
      ...(artifact && { artifact }),
      ...(basis && { basis }),
      ...(handoff && { handoff }),
    },
  }
}

/**
 * The text of the reply's first complete object. Looks for a bare one first, as its draft may hold a fence of its own.
 */
export function extractOrbTurnJson(reply: string): string | null {
  const text = unfenced(reply)
  const start = text.indexOf('{')
  if (start < 0) return null
  let depth = 0
  // A string counts as one token, even unclosed, so that braces in it are ignored.
  for (const { 0: token, index } of text.slice(start).matchAll(/"(?:[^"\\]|\\.)*"?|[{}]/gs)) {
    if (token === '{') depth += 1
    if (token === '}' && --depth === 0) return text.slice(start, start + index + 1)
  }
  return null
}

const unfenced = (reply: string): string =>
  reply.trimStart().startsWith('{') ? reply : (/```(?:json)?(.*?)```/is.exec(reply)?.[1] ?? reply)

function handoffOf(raw: unknown, { roster, discovery }: OrbTurnRules): OrbHandoff | undefined {
  if (discovery || !isRecord(raw)) return undefined
  const handoff = {
    member: cleanOrbText(raw.member, 80).toLowerCase(),
    title: cleanOrbText(raw.title, 160),
    instruction: cleanOrbText(raw.instruction, 1200),
    result: cleanOrbText(raw.result, 400),
  }
  const isOnTeam = roster?.some(slug => slug.toLowerCase() === handoff.member) ?? true
  return isOnTeam && Object.values(handoff).every(Boolean) ? handoff : undefined
}
