import { truncateSync } from 'node:fs'
import Database from 'better-sqlite3'

/** How long a holder that is just ending may keep the next one waiting. */
const PATIENCE_MS = 100

/**
 * The system's own lock on a file, which the system takes back the moment this process ends, however it ends. Answers
 * what gives it back sooner, or null when somebody else holds it. Fails when the folder allows no locks.
 */
export function lockFile(path: string): (() => void) | null {
  try {
    return lock(path)
  } catch (error) {
    if (!(error instanceof Database.SqliteError && /NOTADB|CORRUPT/.test(error.code))) throw error
    // Something wrote into it. Emptied, it is still the file that another process may hold.
    truncateSync(path)
    return lock(path)
  }
}

/** Node.js offers no file locks, SQLite does, on every system. Its file stays empty. */
function lock(path: string): (() => void) | null {
  const database = new Database(path, { timeout: PATIENCE_MS })
  try {
    database.exec('BEGIN IMMEDIATE')
    return () => database.close()
  } catch (error) {
    database.close()
    if (error instanceof Database.SqliteError && error.code === 'SQLITE_BUSY') return null
    throw error
  }
}
