/** A helper may finish after its chat has stopped listening. When the chat is opened, its answer is looked up in Codex's own logs. */
import { realpath } from 'node:fs/promises'
import { join } from 'node:path'
import type { ChatHelper, Thread } from '../../../types'
import { readJsonLinesFile } from '../../base/files/jsonLinesFile'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import { type Fields, listOf, numberOf, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import { runSqliteJson, sqlTexts } from '../../base/process/runSqliteJson'
import { isUuid } from '../../base/text/identifiers'
import { engineLabel, shortenResponse } from './helpers'

const QUERY_TIMEOUT_MS = 500
const MOST_HELPERS = 12
const LOG_TAIL_BYTES = 384 * 1024
const SAME_LAUNCH_MS = 2500

interface Unanswered {
  helper: ChatHelper
  parentId: string
}

type Receipt = Pick<ChatHelper, 'status' | 'endedAt' | 'response' | 'enginesUsed'>

/** `thread` itself when there is no news, or none can be had. */
export async function refreshSavedFleet(
  thread: Thread,
  accountHomes: () => Promise<string[]>,
): Promise<Thread> {
  const receipts = new Map<ChatHelper, Receipt>()
  try {
    let open = unanswered(thread).slice(-MOST_HELPERS)
    for (const home of open.length > 0 ? await accountHomes() : []) {
      await findReceipts(home, open, receipts)
      open = open.filter(({ helper }) => !receipts.has(helper))
      if (open.length === 0) break
    }
  } catch {
    // The chat opens with what was found so far.
  }
  if (receipts.size === 0) return thread

  const answered = (helper: ChatHelper): ChatHelper =>
    receipts.has(helper) ? { ...helper, ...receipts.get(helper), finalResponse: true } : helper
  const messages = thread.messages.map(message =>
    listOf(message.helpers).some(helper => receipts.has(helper))
      ? { ...message, helpers: message.helpers?.map(answered) }
      : message,
  )
  return { ...thread, messages }
}

const unanswered = ({ messages, sessionId }: Thread): Unanswered[] =>
  messages.flatMap(({ pending, codexGoal, helpers }) => {
    const parentId = codexGoal?.threadId || sessionId || ''
    if (pending || !isUuid(parentId)) return []
    return listOf(helpers)
      .filter(lacksAnswer)
      .map(helper => ({ helper, parentId }))
  })

const lacksAnswer = ({ id, startedAt, finalResponse, status }: ChatHelper) =>
  isUuid(id) && Number.isFinite(startedAt) && !finalResponse && ['unknown', 'finished'].includes(status)

async function findReceipts(
  home: string,
  open: Unanswered[],
  receipts: Map<ChatHelper, Receipt>,
): Promise<void> {
  const query = `SELECT id, rollout_path, parent_thread_id FROM threads JOIN thread_spawn_edges ON id = child_thread_id
    WHERE id IN (${sqlTexts(open.map(({ helper }) => helper.id))})`
  const rows = await runSqliteJson(join(home, 'state_5.sqlite'), query, QUERY_TIMEOUT_MS)
  for (const { helper, parentId } of open) {
    const row = rows?.find(({ id, parent_thread_id }) => id === helper.id && parent_thread_id === parentId)
    const events = row ? await readLog(home, textOf(row.rollout_path)).catch(() => []) : []
    const receipt = fleetReceipt(events, helper.startedAt!)
    if (receipt) receipts.set(helper, receipt)
  }
}

/** The database can name any file. Only those among the account's own logs are read. */
async function readLog(home: string, path: string): Promise<Fields[]> {
  const [log, realHome] = await Promise.all([realpath(path), realpath(home)])
  const isOwn = ['sessions', 'archived_sessions'].some(folder => pathIsUnder(log, join(realHome, folder)))
  return isOwn ? readJsonLinesFile(log, { tailBytes: LOG_TAIL_BYTES }) : []
}

/**
 * How one launch of a helper ended. A later request may have woken the same helper again, and its answer belongs to
 * another reply: so there is none unless exactly one root turn began with this launch.
 */
export function fleetReceipt(events: readonly Fields[], startedAt: number): Receipt | undefined {
  const payloads = events.flatMap(({ type, payload }) => (type === 'event_msg' ? [recordOf(payload)] : []))
  const starts = payloads.filter(
    ({ type, turn_id, root_turn_id }) => type === 'task_started' && turn_id && root_turn_id,
  )
  const launched = starts.filter(
    ({ started_at }) => Math.abs(Number(started_at) * 1000 - startedAt) <= SAME_LAUNCH_MS,
  )
  const roots = new Set(launched.map(({ root_turn_id }) => root_turn_id))
  if (roots.size !== 1) return undefined

  const turnIds = starts.filter(({ root_turn_id }) => roots.has(root_turn_id)).map(({ turn_id }) => turn_id)
  const own = payloads.filter(({ turn_id }) => turnIds.includes(turn_id))
  const end = own.findLast(({ type, turn_id }) => type === 'task_complete' && turn_id === turnIds.at(-1))
  const answer = trimmedTextOf(end?.last_agent_message)
  const endedAt = numberOf(end?.completed_at)
  if (!answer || endedAt === null) return undefined

  const enginesUsed = [...new Set(own.flatMap(engineRun))]
  return {
    status: 'finished',
    endedAt: Math.max(startedAt, endedAt * 1000),
    response: shortenResponse(answer),
    ...(enginesUsed.length > 0 && { enginesUsed }),
  }
}

function engineRun(payload: Fields): string[] {
  const { type, status, exit_code, command } = recordOf(payload.item)
  const ran = payload.type === 'item_completed' && type === 'CommandExecution' && status === 'completed'
  return ran && exit_code === 0 ? engineLabel(command) : []
}
