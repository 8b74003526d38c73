/** Titles of tasks and chats, as the orb shows them and as it tells whether two mean the same work. */
import { collapseSpaces } from '../../base/text/plainText'

const ACTION_PREFIX = /^(?:(?:review|resume|pick up|keep going on) *:?|dovuvuru *:) */i
/** A shorter title must match whole, so that "fix it" doesn't swallow whatever begins so. */
const SHORTEST_STEM = 12

export function cleanTitle(text: unknown, max = 64): string {
  const line = collapseSpaces(String(text ?? ''))
  return line.length > max ? `${line.slice(0, max - 1)}…` : line
}

/** A chat that began with a move carries the move's words in its title, and would collect more with each round. */
export function stripActionPrefixes(title: string): string {
  const stripped = title.trim().replace(ACTION_PREFIX, '')
  return stripped === title ? title : stripActionPrefixes(stripped)
}

export const normalizeForMatch = (title: string): string =>
  stripActionPrefixes(title.toLowerCase().replace(/\s+/g, ' '))

export function titlesOverlap(one: string, other: string): boolean {
  const [shorter = '', longer = ''] = [one, other].map(normalizeForMatch).sort((a, b) => a.length - b.length)
  return shorter.length >= SHORTEST_STEM ? longer.startsWith(shorter) : shorter !== '' && shorter === longer
}

/** Keeps the first of each piece of work. */
export function dedupeByTitle<Item extends { title: string }>(items: readonly Item[]): Item[] {
  const kept: Item[] = []
  for (const item of items) if (!kept.some(({ title }) => titlesOverlap(title, item.title))) kept.push(item)
  return kept
}
