/** Titles of tasks and chats: how the orb shows them, and whether two mean the same work. */
import { clipText, collapseSpaces } from '../../base/text/plainText'

const ACTION_PREFIX = /^(?:(?:review|resume|pick up|keep going on) *:?|dovuvuru *:) */i
/** A shorter title must match as a whole, or "fix it" would match every title that begins with it. */
const SHORTEST_STEM = 12

export const cleanTitle = (text: unknown, max = 64): string =>
  clipText(collapseSpaces(String(text ?? '')), max)

/** A chat that began with a move has the move's words in its title, and would collect more each time. */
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

/** Keeps the first title for each piece of work. */
export function dedupeByTitle<Item extends { title: string }>(items: readonly Item[]): Item[] {
  const kept: Item[] = []
  for (const item of items) if (!kept.some(({ title }) => titlesOverlap(title, item.title))) kept.push(item)
  return kept
}
