/** A contact's fields are free text by people and agents. These functions read what they can, and never throw. */
import { isPresent, numericReading, textForm } from '../../apps/screen/rawValues'
import { DAY_MS } from '../../base/durations'
import { type Fields, listOf, numberOf, recordOf } from '../../base/json/fields'

/**
 * As the engine writes it: `id`, `name`, `email`, `company`, `title`, `status`, `deal_size`, `last_contacted`, `tags`,
 * `source`, `notes`.
 */
export type CrmContact = Fields

export interface FitEntry {
  id: string | null
  email: string
  score: number
  reasons: string[]
}

/** The "m" of "500 monthly" doesn't mean a million. */
export const AMOUNT = String.raw`(\d+(?:\.\d+)?)(?:\s*(k|m)(?:illion)?(?![a-z]))?`
const DEAL = new RegExp(String.raw`${AMOUNT}(?:\s*(?:-|–|to)\s*\$?${AMOUNT})?`)

/** For a range, the low end, with the high end's unit if it has none: "$3-8k" is 3,000. */
export function parseDealValue(deal: unknown): number | null {
  if (typeof deal === 'number') return numberOf(deal)
  const [, low, lowUnit, , highUnit] = DEAL.exec(textForm(deal).toLowerCase().replaceAll(',', '')) ?? []
  const unit = lowUnit ?? highUnit
  return low ? numberOf(Number(`${low}e${unit === 'm' ? 6 : unit === 'k' ? 3 : 0}`)) : null
}

export const lastTouch = (contact: CrmContact): string | null =>
  /^\d{4}-\d\d-\d\d/.exec(textForm(contact.last_contacted).trim())?.[0] ?? null

/** A fractional number, counted from midnight UTC. Null for a contact without any touch. */
export const daysSinceTouch = (contact: CrmContact, now: number): number | null =>
  numberOf((now - Date.parse(lastTouch(contact) ?? '')) / DAY_MS)

export const splitTags = (tags: unknown): string[] =>
  (Array.isArray(tags) ? tags : textForm(tags).split(','))
    .map(tag => textForm(tag).trim().toLowerCase())
    .filter(Boolean)

export const searchableTexts = ({ name, email, company, title, tags, source, notes }: CrmContact): string[] =>
  [name, email, company, title, tags, source, notes].map(field => textForm(field))

/** In order of first appearance. */
export function tally(words: string[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const word of words) counts.set(word, (counts.get(word) ?? 0) + 1)
  return counts
}

export const topTags = (contacts: CrmContact[], limit = 30): string[] =>
  [...tally(contacts.flatMap(({ tags }) => splitTags(tags)))]
    .sort(([tagA, countA], [tagB, countB]) => countB - countA || tagA.localeCompare(tagB))
    .slice(0, limit)
    .map(([tag]) => tag)

/** Engines use different names for a ranking and its fields. */
export function parseFitOutput(output: unknown): FitEntry[] {
  const { leads, results, contacts, items, ranked } = recordOf(output)
  const entries = listOf([output, leads, results, contacts, items, ranked].find(Array.isArray))
  return entries.map(recordOf).flatMap(entry => {
    const contact = recordOf(entry.contact)
    const id = textForm(entry.contact_id ?? entry.id ?? contact.id) || null
    const email = textForm(entry.email || contact.email)
      .trim()
      .toLowerCase()
    const score = [entry.rank_score, entry.fit_score, entry.score, entry.fit]
      .map(numericReading)
      .find(isPresent)
    if ((!id && !email) || score === undefined) return []
    const reasons = [entry.reasons ?? entry.why ?? entry.reason].flat().map(reasonText).filter(Boolean)
    return { id, email, score, reasons: reasons.slice(0, 6) }
  })
}

function reasonText(raw: unknown): string {
  const { reason, text, label, criterion } = recordOf(raw)
  return textForm(typeof raw === 'object' ? reason || text || label || criterion : raw).trim()
}
