/** The notification center's file: one line for every change, until it is rewritten with one line per row. */
import { appendJsonLines, readJsonLinesFile, repairTornTail } from '../base/files/jsonLinesFile'
import { writeFileAtomic } from '../base/files/writeFileAtomic'
import { type Fields, numberOf, recordOf, textOf } from '../base/json/fields'
import { isRecord } from '../base/json/json'
import { DEFAULT_TTL_MS, type Notice } from './notice'

export type JournalLine =
  { t: 'row'; row: Notice } | { t: 'read'; id: string } | { t: 'read-all'; at: number }

const FEWEST_LINES_TO_COMPACT = 200
const MOST_LINES_PER_ROW = 3

/** Calls must not overlap. */
export function createNoticeJournal(file: string) {
  /** NaN until the file was read: an unreadable one is never rewritten. */
  let lineCount = Number.NaN

  return {
    /** The rows of the last run, in the order of creation. */
    async replay(): Promise<Notice[]> {
      // If this fails, both the reader and the writer skip the torn line.
      await repairTornTail(file).catch(() => {})
      const lines = await readJsonLinesFile(file)
      lineCount = lines.length
      const rows = new Map<string, Notice>()
      for (const line of lines) apply(line, rows)
      return [...rows.values()]
    },

    /** Settles when the line is on the disk. */
    async append(line: JournalLine): Promise<void> {
      await appendJsonLines(file, [line], { flush: true })
      lineCount++
    },

    isBloated: (rowCount: number): boolean =>
      lineCount > Math.max(FEWEST_LINES_TO_COMPACT, MOST_LINES_PER_ROW * rowCount),

    /** Each row contains its own read mark, so no mark outlives its row. */
    async rewrite(rows: readonly Notice[]): Promise<void> {
      await writeFileAtomic(file, rows.map(row => `${JSON.stringify({ t: 'row', row })}\n`).join(''))
      lineCount = rows.length
    },
  }
}

function apply(line: Fields, rows: Map<string, Notice>): void {
  if (line.t === 'row') {
    const row = noticeOf(recordOf(line.row))
    if (row.id) rows.set(row.id, row)
  } else if (line.t === 'read') {
    const row = rows.get(textOf(line.id))
    if (row) row.read = true
  } else if (line.t === 'read-all') {
    for (const row of rows.values()) row.read ||= row.ts <= (numberOf(line.at) || Infinity)
  }
}

function noticeOf(row: Fields): Notice {
  const title = textOf(row.title)
  const ts = numberOf(row.ts) ?? 0
  return {
    ...(row as unknown as Notice),
    id: textOf(row.id),
    baseTitle: textOf(row.baseTitle) || title.replace(/ ×\d+$/, ''),
    title,
    body: textOf(row.body),
    ts,
    acceptedAt: numberOf(row.acceptedAt) ?? ts,
    action: isRecord(row.action) ? row.action : null,
    ttlMs: numberOf(row.ttlMs) ?? DEFAULT_TTL_MS,
    count: numberOf(row.count) ?? 1,
  }
}
