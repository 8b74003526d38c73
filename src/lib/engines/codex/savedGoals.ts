/**
 * A goal goes on after its reply has ended, also while nobody watches. When its chat is opened, Codex's own files tell how
 * far it got.
 */
import { access } from 'node:fs/promises'
import { join } from 'node:path'
import type { CodexThreadGoal, Thread } from '../../../types'
import { type Fields, numberOf, textOf } from '../../base/json/fields'
import { runSqliteJson, sqlTexts } from '../../base/process/runSqliteJson'
import { reconcileCodexGoals } from '../../chat/codexGoals'

const QUERY_TIMEOUT_MS = 1000
const STATUS_NAMES = new Map([
  ['usage_limited', 'usageLimited'],
  ['budget_limited', 'budgetLimited'],
])

/** `thread` itself when there is no news, or none can be had. */
export const refreshSavedChatGoals = (
  thread: Thread,
  accountHomes: () => Promise<string[]>,
): Promise<Thread> => refresh(thread, accountHomes).catch(() => thread)

async function refresh(thread: Thread, accountHomes: () => Promise<string[]>): Promise<Thread> {
  const open = new Set(
    thread.messages.flatMap(({ codexGoal: goal }) => (goal && mayGoOn(goal) ? goal.threadId : [])),
  )
  if (open.size === 0) return thread
  const updates: CodexThreadGoal[] = []
  for (const home of await accountHomes()) {
    for (const goal of await readGoals(home, open)) {
      open.delete(goal.threadId)
      updates.push(goal)
    }
    if (open.size === 0) break
  }
  const messages = reconcileCodexGoals(thread.messages, updates)
  return messages === thread.messages ? thread : { ...thread, messages }
}

const mayGoOn = ({ provider, status, threadId }: CodexThreadGoal) =>
  provider !== 'claude' && status !== 'complete' && /^[\da-f-]{36}$/i.test(threadId)

async function readGoals(home: string, ids: Iterable<string>): Promise<CodexThreadGoal[]> {
  const own = join(home, 'goals_1.sqlite')
  const database = await access(own).then(
    () => own,
    () => join(home, 'state_5.sqlite'),
  )
  const query = `SELECT thread_id, objective, status, tokens_used, time_used_seconds, created_at_ms, updated_at_ms
    FROM thread_goals WHERE thread_id IN (${sqlTexts(ids)})`
  return ((await runSqliteJson(database, query, QUERY_TIMEOUT_MS)) ?? []).map(goalOf)
}

const goalOf = (row: Fields): CodexThreadGoal => ({
  threadId: textOf(row.thread_id),
  objective: textOf(row.objective),
  status: STATUS_NAMES.get(textOf(row.status)) ?? textOf(row.status),
  tokensUsed: numberOf(row.tokens_used) ?? undefined,
  timeUsedSeconds: numberOf(row.time_used_seconds) ?? undefined,
  createdAt: Math.floor(Number(row.created_at_ms) / 1000),
  updatedAt: Math.floor(Number(row.updated_at_ms) / 1000),
})
