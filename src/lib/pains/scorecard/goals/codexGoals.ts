import { access } from 'node:fs/promises'
import { messageOf } from '../../../base/errors'
import { type Fields, finiteNumber, firstText, listOf, recordOf, textOf } from '../../../base/json/fields'
import { runSqlite } from '../../../base/process/runSqliteJson'
import { collapseSpaces, compactInlineText } from '../../../base/text/plainText'
import { type Goal, OBJECTIVE_LENGTH, type ProviderGoals } from './goalCounts'

const QUERY = `
  SELECT g.thread_id, g.goal_id, g.objective, g.status, g.tokens_used, g.time_used_seconds,
    g.created_at_ms, g.updated_at_ms, t.cwd
  FROM thread_goals g LEFT JOIN threads t ON t.id = g.thread_id
  ORDER BY COALESCE(t.updated_at_ms, g.updated_at_ms) DESC`

/** Read from Codex's state database. */
export async function readCodexGoals(statePath: string): Promise<ProviderGoals> {
  const unread = (error: string) => ({ goals: [], error })
  if (await access(statePath).catch(() => true)) return unread(`Codex state database not found: ${statePath}`)
  const { status, stdout, stderr } = await runSqlite(statePath, QUERY)
  if (status !== 0)
    return unread(collapseSpaces(stderr) || collapseSpaces(stdout) || `sqlite3 exited ${status}`)
  try {
    return { goals: listOf(JSON.parse(stdout.trim() || '[]')).map(row => goalOf(recordOf(row))) }
  } catch (error) {
    return unread(`Codex state database returned invalid JSON: ${messageOf(error)}`)
  }
}

const goalOf = (row: Fields): Goal => ({
  id: firstText(row, ['goal_id', 'thread_id']),
  threadId: textOf(row.thread_id),
  objective: compactInlineText(row.objective, OBJECTIVE_LENGTH),
  status: collapseSpaces(row.status) || 'open',
  tokensUsed: finiteNumber(row.tokens_used) ?? 0,
  timeUsedSeconds: finiteNumber(row.time_used_seconds) ?? 0,
  createdAt: finiteNumber(row.created_at_ms) ?? 0,
  updatedAt: finiteNumber(row.updated_at_ms) ?? 0,
  cwd: textOf(row.cwd),
})
