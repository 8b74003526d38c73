import { spelledAsTyped } from '../../../lib/base/text/spelledAsTyped'

const FUZZY_SCORE = 100
const WORD_CHARACTER = /[\p{L}\p{N}]/u

/** How well a text answers a query: the very text, its start, the start of a word, anywhere, or the letters in order. */
export function scoreCommandMatch(given: string, typed: string, fuzzy = true): number {
  const [text, query] = [spelledAsTyped(given.trim()), spelledAsTyped(typed.trim())]
  const closeness = (distance: number) => Math.max(0, 50 - distance)
  if (!text || !query) return 0
  if (text === query) return 500
  const first = text.indexOf(query)
  if (first === 0) return 400 + closeness(text.length - query.length)
  for (let at = first; at > 0; at = text.indexOf(query, at + 1))
    if (!WORD_CHARACTER.test(text[at - 1]!)) return 300 + closeness(at)
  if (first > 0) return 200 + closeness(first)
  if (!fuzzy || query.length < 2 || /\s/.test(query)) return 0
  const stretch = shortestStretch(text, query)
  return stretch > 3 * query.length ? 0 : FUZZY_SCORE + closeness(stretch - query.length)
}

/** The entries that match. Groups stay together, and the one with the best hit comes first. */
export function rankCommandItems<Item extends { label: string; group?: string; detail?: string }>(
  items: readonly Item[],
  query: string,
): readonly Item[] {
  if (!query.trim()) return items
  const groups = new Map<string | undefined, { item: Item; score: number }[]>()
  for (const item of items) {
    // Any hit in the label goes before one in the detail.
    const score =
      scoreCommandMatch(item.label, query) || scoreCommandMatch(item.detail ?? '', query, false) / 10
    if (score === 0) continue
    if (!groups.has(item.group)) groups.set(item.group, [])
    groups.get(item.group)!.push({ item, score })
  }
  return [...groups.values()]
    .map(hits => hits.sort((one, other) => other.score - one.score))
    .sort((one, other) => other[0]!.score - one[0]!.score)
    .flatMap(hits => hits.map(({ item }) => item))
}

function shortestStretch(text: string, query: string): number {
  let shortest = Number.POSITIVE_INFINITY
  for (let start = text.indexOf(query[0]!); start >= 0; start = text.indexOf(query[0]!, start + 1)) {
    let end = start
    for (let at = 1; at < query.length && end >= 0; at++) end = text.indexOf(query[at]!, end + 1)
    if (end < 0) break
    shortest = Math.min(shortest, end - start + 1)
  }
  return shortest
}
