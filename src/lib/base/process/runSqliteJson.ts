/**
 * Reads from another program's database. It takes a process of its own, because only that can be stopped when the owner
 * keeps the file locked.
 */
import { execFile } from 'node:child_process'
import { messageOf } from '../errors'
import { type Fields, listOf, recordOf } from '../json/fields'
import { jsonOf } from '../json/json'

interface SqliteRun {
  /** 127 where the system has no `sqlite3`, null when it was stopped. */
  status: number | null
  stdout: string
  stderr: string
}

/** The rows. Null for every failure. */
export async function runSqliteJson(
  database: string,
  query: string,
  timeoutMs?: number,
): Promise<Fields[] | null> {
  const { status, stdout } = await runSqlite(database, query, timeoutMs)
  return status === 0 ? listOf(jsonOf(stdout)).map(recordOf) : null
}

/** Tells why a query failed. Never rejects. */
export const runSqlite = (database: string, query: string, timeoutMs = 5000): Promise<SqliteRun> =>
  new Promise<SqliteRun>((resolve, reject) => {
    const limits = { timeout: timeoutMs, maxBuffer: 8 * 2 ** 20, killSignal: 'SIGKILL' } as const
    execFile('sqlite3', ['-readonly', '-json', database, query], limits, (failure, stdout, stderr) => {
      const code = failure ? failure.code : 0
      if (typeof code === 'string') return reject(failure)
      const timeOut = failure?.killed ? `\n[sqlite3 timed out after ${timeoutMs}ms]` : ''
      resolve({ status: code ?? null, stdout, stderr: stderr + timeOut })
    }).stdin?.end()
  }).catch(error => ({ status: 127, stdout: '', stderr: messageOf(error) }))

/** For `IN (…)`. */
export const sqlTexts = (texts: Iterable<string>): string =>
  [...texts].map(text => `'${text.replaceAll("'", "''")}'`).join(', ')
