import { type Fields, listOf, recordOf } from '../json/fields'
import { jsonOf } from '../json/json'
import { runBufferedCommand } from './runBufferedCommand'

/**
 * Reads from another program's database. It takes a process of its own, because only that can be stopped when the owner
 * keeps the file locked. Null for every failure, also where the system has no `sqlite3`.
 */
export async function runSqliteJson(
  database: string,
  query: string,
  timeoutMs = 5000,
): Promise<Fields[] | null> {
  const limits = { timeoutMs, maxBytes: 8 * 2 ** 20 }
  const { ok, stdout } = await runBufferedCommand('sqlite3', ['-readonly', '-json', database, query], limits)
  return ok ? listOf(jsonOf(stdout)).map(recordOf) : null
}

/** For `IN (…)`. */
export const sqlTexts = (texts: Iterable<string>): string =>
  [...texts].map(text => `'${text.replaceAll("'", "''")}'`).join(', ')
