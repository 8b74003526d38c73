/** The one line of a project's `nuvro/now.md` that the person reads while the feed opens. No model is asked. */
import { DAY_MS } from '../../base/durations'
import { collapseSpaces, withoutMarkdown } from '../../base/text/plainText'

export const MAX_NOTES_BYTES = 64 * 1024

const MAX_AGE = 3 * DAY_MS

/** The lowest priority wins. A standing priority is no news unless its own line carries a recent date. */
const SECTIONS = new Map<string, { priority: number; takesProse?: true; isStanding?: true }>([
  ['needs you', { priority: 0 }],
  ['today', { priority: 1, takesProse: true }],
  ['while you were away', { priority: 2 }],
  ['what matters now', { priority: 2, isStanding: true }],
  ['current priority', { priority: 2, isStanding: true }],
])

const BULLET = /^[-*]\s+(?:[↑↓]\s*)?/
const PLACEHOLDER =
  /^(decide the next useful move|keep the workspace coherent|nothing\b|no (updates|activity|changes|work)\b|numbers as of|\d+ more completed receipt|open todo items|inbox items)/i
const UNSAFE = /https?:\/\/|<[^>]*>|password|api key|access token|secret key/i

export function openingLine(notes: unknown, now: number): string | null {
  if (typeof notes !== 'string' || Buffer.byteLength(notes) > MAX_NOTES_BYTES) return null
  let documentDate: string | undefined
  let heading: { title: string; date?: string } | undefined
  let best: { words: string; priority: number } | undefined

  for (const line of linesOutsideFences(notes)) {
    const date = /\b\d{4}-\d\d-\d\d\b/.exec(line)?.[0]
    const title = /^#{2,6}\s+(.+)/.exec(line)?.[1]
    if (title)
      heading = {
        title: title
          .replace(/ \(\d{4}-\d\d-\d\d\)$/, '')
          .trim()
          .toLowerCase(),
        date,
      }
    else if (!heading && /^last updated:/i.test(line)) documentDate = date

    const section = !title && heading && SECTIONS.get(heading.title)
    if (!section || (best && best.priority <= section.priority)) continue
    if (!isRecent(heading?.date ?? documentDate, now) || (section.isStanding && !isRecent(date, now)))
      continue
    const words = section.takesProse || BULLET.test(line) ? plainWords(line) : ''
    if (isWorthShowing(words)) best = { words, priority: section.priority }
  }
  return best?.words ?? null
}

function linesOutsideFences(text: string): string[] {
  let isFenced = false
  return text
    .split('\n')
    .map(line => line.trim())
    .filter(line => {
      if (!/^(```|~~~)/.test(line)) return !isFenced
      isFenced = !isFenced
      return false
    })
}

const plainWords = (line: string) => collapseSpaces(withoutMarkdown(line.replace(BULLET, '')))

const isWorthShowing = (words: string) =>
  words.length >= 22 &&
  words.length <= 150 &&
  /^[\p{L}\p{N}]/u.test(words) &&
  !PLACEHOLDER.test(words) &&
  !UNSAFE.test(words)

/** A day ahead counts too: the writer's day may have begun before the reader's. */
function isRecent(date: string | undefined, now: number): boolean {
  const midnight = Date.parse(`${date}T00:00:00Z`)
  const age = now - midnight
  return age >= -DAY_MS && age < MAX_AGE && new Date(midnight).toISOString().slice(0, 10) === date
}
