/**
 * What belongs to chats and isn't in them yet: words in a composer, messages that wait behind a reply, the reply that is
 * running. Windows hand it over as it comes, because the browser writes its own storage to the disk 10 to 20 seconds late.
 * Each chat has one record, which is gone once nothing is left in it.
 */
import type { ChatDraft, ChatDraftChange, Message, TurnDraft, WaitingMessage } from '../../../types'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { sortedBy, unique } from '../../base/lists'
import type { DraftFiles } from './draftFiles'
import { ownerOf } from './draftKey'

/** While a person types, and while a reply grows, their record is written this often. */
const WORDS_MS = 500
const REPLY_MS = 3000
const RETRY_MS = 5000

export interface ChatDraftsNeeds {
  files: DraftFiles
  /** The messages of the saved chat. */
  readMessages: (key: string) => Promise<readonly Message[]>
  now?: () => number
}

export type ChatDrafts = ReturnType<typeof createChatDrafts>

export function createChatDrafts({ files, readMessages, now = Date.now }: ChatDraftsNeeds) {
  const drafts = new Map<string, ChatDraft>()
  /** The window that runs or takes up a chat's reply. */
  const servers = new Map<string, number>()
  const planned = new Map<string, WritePlan>()
  const inTurn = createKeyedQueue()
  let reading: Promise<void> | undefined

  const read = () =>
    (reading ??= readAll().catch(error => {
      reading = undefined
      throw error
    }))

  async function readAll(): Promise<void> {
    // Drafts in memory are newer.
    for (const draft of await files.readAll())
      drafts.set(draft.key, { ...(await withoutSent(draft)), ...drafts.get(draft.key) })
  }

  /** A kill can come between the save of a message and the end of its waiting. */
  async function withoutSent(draft: ChatDraft): Promise<ChatDraft> {
    if (!draft.queued?.length) return draft
    return { ...draft, queued: notIn(await readMessages(draft.key), draft.queued) }
  }

  /** Takes along whatever else changes until then. */
  function writeWithin(ms: number, key: string): Promise<void> {
    const plan = planned.get(key) ?? planWrite(key)
    const at = now() + ms
    if (at < plan.at) {
      clearTimeout(plan.timer)
      plan.at = at
      if (ms > 0) plan.timer = setTimeout(plan.begin, ms)
      else plan.begin()
    }
    return plan.written
  }

  function planWrite(key: string): WritePlan {
    let begin = () => {}
    const written = new Promise<void>(resolve => {
      begin = resolve
    }).then(() => {
      planned.delete(key)
      return inTurn('', () => write(key))
    })
    const plan: WritePlan = { at: Number.POSITIVE_INFINITY, begin, written }
    planned.set(key, plan)
    return plan
  }

  async function write(key: string): Promise<void> {
    const draft = drafts.get(key)
    try {
      await (draft ? files.write(draft) : files.remove(key))
    } catch (error) {
      // The window that would ask for it again may be closed by the time that the disk has room.
      writeWithin(RETRY_MS, key).catch(() => {})
      throw error
    }
  }

  return {
    /** Without the turns, which windows take up one by one. */
    async list(): Promise<ChatDraft[]> {
      await read()
      return [...drafts.values()].map(({ turn: _, ...draft }) => draft)
    },

    /** The windows in which something was left, the latest first. */
    async owners(): Promise<string[]> {
      await read()
      const latestFirst = sortedBy([...drafts.values()], ({ unsent }) => -(unsent?.writtenAt ?? 0))
      return unique(latestFirst.map(({ key }) => ownerOf(key)))
    },

    /** Settles once the draft is on the disk; when that fails, rejects and keeps the draft in memory. */
    async keep({ key, turn, ...change }: ChatDraftChange, windowId: number): Promise<void> {
      let unreadable: unknown
      try {
        await read()
      } catch (error) {
        unreadable = error
      }
      const known = drafts.get(key) ?? { key }
      const next: ChatDraft = { ...known, ...change }
      if (turn) {
        servers.set(key, windowId)
        next.turn = turn
      } else if (turn === null && servers.get(key) === windowId) {
        servers.delete(key)
        delete next.turn
      }
      // Emptied words must also replace those that can't be read yet.
      if (isEmpty(next) && !unreadable) drafts.delete(key)
      else drafts.set(key, next)
      if (unreadable) throw unreadable
      await writeWithin(patienceFor(known, { ...change, turn }), key)
    },

    /**
     * The replies that were cut off, of one chat or of all. Each goes to one window only, which is to end it. Null when the
     * reply of that one chat is another window's.
     */
    async takeTurns(windowId: number, key?: string): Promise<TurnDraft[] | null> {
      await read()
      const isOthers = (key: string) => (servers.get(key) ?? windowId) !== windowId
      if (key !== undefined && isOthers(key)) return null
      return [...drafts.values()].flatMap(draft => {
        const isAskedFor = key === undefined || key === draft.key
        if (!draft.turn || !isAskedFor || isOthers(draft.key)) return []
        servers.set(draft.key, windowId)
        return draft.turn
      })
    },

    windowClosed(windowId: number): void {
      for (const [key, server] of servers) if (server === windowId) servers.delete(key)
    },

    /** The chat is deleted. Ends when nothing is left on the disk. */
    async remove(key: string): Promise<void> {
      await read().catch(() => {})
      servers.delete(key)
      drafts.delete(key)
      await writeWithin(0, key)
    },

    /** Call it before the application ends. */
    async writeAll(): Promise<void> {
      const plans = [...planned.values()]
      for (const { begin } of plans) begin()
      await Promise.allSettled(plans.map(({ written }) => written))
      await inTurn('', () => {})
    },
  }
}

interface WritePlan {
  at: number
  timer?: ReturnType<typeof setTimeout>
  begin: () => void
  written: Promise<void>
}

/** `queued` without sent messages. */
function notIn(messages: readonly Message[], queued: WaitingMessage[]): WaitingMessage[] {
  const sent = new Set(messages.flatMap(({ id, joinedIds = [] }) => [id, ...joinedIds]))
  return queued.filter(({ id }) => !sent.has(id))
}

const isEmpty = ({ unsent, queued, turn }: ChatDraft): boolean =>
  !unsent?.text && !unsent?.attachments.length && !queued?.length && !turn

/** A new waiting message is saved at once. That it was sent can wait: its chat tells that, too. */
function patienceFor(known: ChatDraft, { unsent, queued, turn }: Partial<ChatDraftChange>): number {
  const isNew = ({ id }: WaitingMessage) => !known.queued?.some(before => before.id === id)
  if (turn === null || queued?.some(isNew)) return 0
  return unsent || queued ? WORDS_MS : REPLY_MS
}
