/**
 * After years a list of chats is as long as a book. It goes to a window once, a chapter at a time, and from then on only
 * what has changed. Both ends are here.
 */
import type { ThreadListChanges, ThreadSummary } from '../../types'
import { sortedBy } from '../base/lists'

/** Rows that hold up neither side for long. */
const ROWS_AT_ONCE = 1000
/** A window that names an older list begins anew. */
const MOST_LISTS = 64

interface SentList {
  list: readonly ThreadSummary[]
  /** What the window still lacks of it. */
  rest: readonly ThreadSummary[]
}

/** For the main process, where the row of a chat stays the same object until the chat changes. */
export function createListSender() {
  const sent = new Map<number, SentList>()
  let listId = 0

  function part(list: SentList['list'], rows: SentList['rest'], gone?: string[]): ThreadListChanges {
    sent.set(++listId, { list, rest: rows.slice(ROWS_AT_ONCE) })
    if (sent.size > MOST_LISTS) sent.delete(sent.keys().next().value!)
    return { listId, rows: rows.slice(0, ROWS_AT_ONCE), gone, isComplete: rows.length <= ROWS_AT_ONCE }
  }

  return async (readList: () => Promise<ThreadSummary[]>, since = 0): Promise<ThreadListChanges> => {
    const before = sent.get(since)
    sent.delete(since)
    if (before?.rest.length) return part(before.list, before.rest, [])
    const list = await readList()
    if (!before) return part(list, list)
    const known = new Set(before.list)
    const ids = new Set(list.map(({ id }) => id))
    const gone = before.list.map(({ id }) => id).filter(id => !ids.has(id))
    return part(
      list,
      list.filter(row => !known.has(row)),
      gone,
    )
  }
}

/** For a window: answers the whole list, the latest chat first. */
export function createListReceiver(ask: (projectId: string, since?: number) => Promise<ThreadListChanges>) {
  const received = new Map<string, { listId: number; list: readonly ThreadSummary[] }>()

  return async function readList(projectId: string): Promise<ThreadSummary[]> {
    const before = received.get(projectId)
    const { listId, rows, gone, isComplete } = await ask(projectId, before?.listId)
    const replaced = new Set([...rows.map(({ id }) => id), ...(gone ?? [])])
    const kept = (gone && before?.list.filter(({ id }) => !replaced.has(id))) ?? []
    const list = sortedBy([...kept, ...rows], ({ updatedAt }) => -updatedAt)
    received.set(projectId, { listId, list })
    return isComplete ? list : readList(projectId)
  }
}
