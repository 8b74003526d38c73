/**
 * What a project's chats looked like when they were last read, kept beside them so that nobody has to read them all
 * again after a start. The chats' own files are the truth: without this one a list only takes longer.
 */
import { closeSync, existsSync, openSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Database } from 'better-sqlite3'
import type { NuvroContext, ThreadSummary } from '../../types'

const INDEX_FILE = '.chat-summaries-v1.sqlite'

/** Changes that are written at once. */
const BATCH = 64

/** In bytes. */
const LARGEST_SUMMARY = 16 * 1024

/** What a room remembers and works on stays in the chat's own file; only what tells whose chat it is goes in here. */
const INDEXED_CONTEXT: readonly string[] = [
  'teamMember',
  'deskKey',
  'feature',
  'keptFromDesk',
  'keptFromMember',
  'separateMemberChat',
] satisfies (keyof NuvroContext)[]

/** What the latest chats are found by, without reading the other rows. Null for an archived chat or a broken row. */
const LISTED_AT = `CASE WHEN json_valid(CAST(data AS TEXT)) THEN
  CASE WHEN CAST(data AS TEXT) ->> 'archivedAt' IS NULL THEN CAST(data AS TEXT) ->> 'updatedAt' END
END`

export interface IndexRow {
  /** The name of the chat's file. */
  file: string
  /** The file's version that the summary was made from. */
  version: string
  /** The summary as JSON. */
  data: string
}

export interface ThreadSummaryIndex {
  rows(): Iterable<IndexRow>
  /** Of the chats that aren't archived. */
  latestRows(count: number): IndexRow[]
  remember(file: string, version: string, summary: ThreadSummary): void
  forget(file: string): void
  close(): void
}

export const hasThreadSummaryIndex = (dir: string): boolean => existsSync(join(dir, INDEX_FILE))

/** Null when the index can't be used at this moment. */
export async function openThreadSummaryIndex(dir: string): Promise<ThreadSummaryIndex | null> {
  const path = join(dir, INDEX_FILE)
  let db: Database | undefined
  try {
    const { default: SQLite } = await import('better-sqlite3')
    // The database itself would make a file that others can read.
    closeSync(openSync(path, 'a', 0o600))
    // Waits neither for a lock nor for the disk: a lost row only costs one reading of its chat.
    db = new SQLite(path, { timeout: 0 })
    db.pragma('synchronous = off')
    // What a person has deleted isn't left in the file's free space.
    db.pragma('secure_delete = on')
    db.exec(
      'CREATE TABLE IF NOT EXISTS summaries (file TEXT PRIMARY KEY, version TEXT NOT NULL, data BLOB NOT NULL) WITHOUT ROWID',
    )
    db.exec(`CREATE INDEX IF NOT EXISTS latest ON summaries (${LISTED_AT})`)
    return indexOf(db, path)
  } catch (error) {
    db?.close()
    if (isBrokenIndex(error)) rmSync(path, { force: true })
    return null
  }
}

function indexOf(db: Database, path: string): ThreadSummaryIndex {
  const allRows = 'SELECT file, version, CAST(data AS TEXT) AS data FROM summaries'
  const read = db.prepare<[], IndexRow>(allRows)
  const readLatest = db.prepare<[number], IndexRow>(
    `${allRows} WHERE ${LISTED_AT} >= 0 ORDER BY ${LISTED_AT} DESC LIMIT ?`,
  )
  const write = db.prepare('INSERT OR REPLACE INTO summaries VALUES (?, ?, ?)')
  const remove = db.prepare('DELETE FROM summaries WHERE file = ?')
  /** By file; null takes its row out. */
  const changes = new Map<string, { version: string; data: Buffer } | null>()
  let broken = false

  const writeChanges = db.transaction(() => {
    for (const [file, row] of changes) {
      if (row) write.run(file, row.version, row.data)
      else remove.run(file)
    }
  })

  function flush(): void {
    try {
      if (changes.size > 0) writeChanges.immediate()
    } catch {
      // Busy or full: the next list reads these chats again.
    }
    changes.clear()
  }

  return {
    *rows() {
      try {
        yield* read.iterate()
      } catch (error) {
        // The rest is read from the chats.
        broken = isBrokenIndex(error)
      }
    },
    latestRows(count) {
      try {
        return readLatest.all(count)
      } catch {
        // The whole list follows, and finds out what is wrong.
        return []
      }
    },
    remember(file, version, summary) {
      const data = Buffer.from(JSON.stringify(summary))
      const fits = isIndexable(summary) && data.length <= LARGEST_SUMMARY
      changes.set(file, fits ? { version, data } : null)
      if (changes.size >= BATCH) flush()
    },
    forget: file => void changes.set(file, null),
    close() {
      flush()
      db.close()
      if (broken) rmSync(path, { force: true })
    },
  }
}

/** A broken index would stay broken; without it the next list makes a new one. */
export function isBrokenIndex(error: unknown): boolean {
  const { code = '' } = error as { code?: string }
  return code === 'SQLITE_NOTADB' || code.startsWith('SQLITE_CORRUPT')
}

const isIndexable = ({ nuvroContext }: ThreadSummary): boolean =>
  Object.entries(nuvroContext ?? {}).every(
    ([key, value]) =>
      INDEXED_CONTEXT.includes(key) &&
      (value === null || typeof value === 'string' || typeof value === 'boolean'),
  )
