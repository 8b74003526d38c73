/** Texts as single lines, and of bounded length. */
import { textOf } from '../json/fields'

const COLOUR_CODE = /\u001b\[[\d;]*m/g

export const withoutColourCodes = (text: string): string => text.replace(COLOUR_CODE, '')

/** Without colour codes, code blocks and the marks of markdown. "snake_case" has none. */
export const compactPlainText = (value: unknown, limit = 360): string =>
  oneLine(
    withoutColourCodes(String(value ?? ''))
      .replace(/```[\s\S]*?```/g, ' ')
      .replace(/[`*#>]|(?<!\w)_+|_+(?!\w)/g, ''),
    limit,
  )

const LINK = /!?\[([^\]\n]*)\]\((?:[^()\n]|\([^()\n]*\))*\)/g
const TABLE_RULE = /^ *\|[ :|-]+\| *(?:\n|$)/gm
const TABLE_ROW = /^ *\|.*\| *$/gm
/** "5 * 3" and "snake_case" have none. */
const EMPHASIS = /(?<![\w*])([*_])(?=\S)((?:(?!\1)[^\n])+)(?<=\S)\1(?![\w*])/g

/** The lines without marks of markdown: of a link its words, of a table's row its cells. */
export const withoutMarkdown = (text: string): string =>
  text
    .replace(LINK, '$1')
    .replace(TABLE_RULE, '')
    .replace(TABLE_ROW, row =>
      row
        .split('|')
        .flatMap(cell => cell.trim() || [])
        .join(', '),
    )
    .replace(/^\s*(?:#+|>|[-*])\s+|```\w*|\*\*|`/gm, '')
    .replace(EMPHASIS, '$2')

/** Every run of white space as one blank, and none at the ends. Empty for what is no text. */
export const collapseSpaces = (text: unknown): string =>
  // Single spaces, which are nearly all, aren't touched: most texts then need no copy.
  textOf(text)
    .replace(/\s{2,}|[^\S ]/g, ' ')
    .trim()

/** Without the marks that turn letters around: behind one, a name or a command can read as another. */
export const inReadingOrder = (text: string): string => text.replace(/[\u202a-\u202e\u2066-\u2069]/g, '')

/** The first `limit` characters, but never half an emoji. */
export const cutText = (text: string, limit?: number): string =>
  text.slice(0, limit).replace(/[\ud800-\udbff]$/, '')

/** The last `limit` characters, but never half an emoji. */
export const cutStart = (text: string, limit: number): string =>
  text.slice(-limit).replace(/^[\udc00-\udfff]/, '')

/** The characters from `start` to `end`, and three dots for what stands before or behind them. */
export const excerpt = (text: string, start: number, end: number): string =>
  (start > 0 ? '…' : '') +
  cutText(cutStart(text, text.length - start), end - start) +
  (end < text.length ? '…' : '')

/** At most `limit` characters, the mark of a cut among them. */
export const clipText = (text: string, limit: number, mark = '…'): string =>
  text.length > limit ? cutText(text, limit - mark.length) + mark : text

/** On one line, and with three dots where it is cut. */
export const compactInlineText = (text: unknown, limit = 80): string =>
  clipText(collapseSpaces(text), limit, '...')

/** As `clipText`, but no blank stands before the mark. */
export const ellipsize = (text: string, limit: number, mark = '…'): string =>
  text.length > limit ? `${cutText(text, limit - mark.length).trimEnd()}${mark}` : text

/** Keeps the end: of a path, that is the file. */
export const ellipsizeStart = (text: string, limit: number): string =>
  text.length > limit ? `…${cutStart(text, limit - 1)}` : text

export const oneLine = (text: unknown, limit: number, mark?: string): string =>
  ellipsize(collapseSpaces(text), limit, mark)

/** As `oneLine`, but nothing marks the cut. */
export const lineStart = (text: unknown, limit?: number): string => cutText(collapseSpaces(text), limit)

/** The first `limit` characters, and behind them the mark of a cut. */
export const truncate = (text: string, limit: number, mark = '\n...[truncated]'): string =>
  text.length > limit ? cutText(text, limit) + mark : text

/** At most `limit` bytes, cut between two characters. */
export function truncateUtf8(text: string, limit: number): string {
  const encoder = new TextEncoder()
  if (encoder.encode(text).length <= limit) return text
  const { read } = encoder.encodeInto(text, new Uint8Array(limit - encoder.encode('…').length))
  return `${text.slice(0, read).trimEnd()}…`
}
