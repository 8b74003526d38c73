/** The chats that the window has read: their lists, their messages, and how they are saved. */
import type { StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { createFreshFlights, createSingleFlights } from '../../../lib/base/async/singleFlight'
import { overlaid, withEntry, without } from '../../../lib/base/records'
import { CHANGED_ELSEWHERE, CHAT_DELETED, OTHER_START } from '../../../lib/chat/sharedTexts'
import { receiveChat } from '../../../lib/threads/chatParts'
import { lastTurnOutcome } from '../../../lib/threads/lastTurnOutcome'
import { createListReceiver } from '../../../lib/threads/listChanges'
import { mergeCopies, mergeRecords } from '../../../lib/threads/mergeCopies'
import type { Message, NuvroContext, SavedThread, Thread, ThreadSummary } from '../../../types'
import { shortHead } from '../tools/labels/cutText'
import {
  type ChatState,
  type EngineChoice,
  type EngineDefaults,
  engineOf,
  type StreamingReplies,
  withEngine,
  withMessages,
  withoutThread,
} from './chatState'
import { createSaveRetries } from './saveRetries'

const NEW_CHAT = 'New chat'
const LONGEST_TITLE = 60

export interface ThreadsNeeds {
  state: StoreApi<ChatState>
  replies: StoreApi<StreamingReplies>
  bridge: Pick<Bridge, 'listThreads' | 'listThreadChanges' | 'loadThread' | 'saveThread'>
  engineDefaults: () => EngineDefaults
  /** The messages of a saved chat as they are shown: replies that nobody serves any more are finished. */
  finishLoaded: (thread: Thread) => Promise<Message[]>
  /** Gives a chat that isn't shown here back to the other windows. */
  leave: (threadId: string) => void
  /** A chat whose save had failed no longer waits for one. */
  onSaveSettled: (projectId: string, threadId: string) => void
  now: () => number
}

export type Threads = ReturnType<typeof createThreads>

export function createThreads({
  state,
  replies,
  bridge,
  engineDefaults,
  finishLoaded,
  leave,
  onSaveSettled,
  now,
}: ThreadsNeeds) {
  const retries = createSaveRetries(state)
  const shareLoad = createSingleFlights<boolean>()
  const shareRead = createFreshFlights<boolean>()
  const shareList = createFreshFlights<void>()
  const readList = createListReceiver(bridge.listThreadChanges)
  /** Each chat as it is on the disk, as far as this window knows. What differs in the state was changed here. */
  const onDisk = new Map<string, Thread>()
  /** Replies that the disk still has open, though they are shown as cut off. */
  const finishedHere = new WeakSet<Message>()
  /** Rows of chats whose project was never listed, by chat. */
  const unlisted = new Map<string, ThreadSummary>()
  const projectIds = new Map<string, string>()

  /** With the reply that is streaming at this moment. */
  function currentMessages(threadId: string): Message[] {
    const messages = state.getState().messagesByThread[threadId] ?? []
    const reply = replies.getState()[threadId]
    return reply ? messages.map(message => (message.id === reply.id ? reply : message)) : messages
  }

  /** How many of these messages are on the disk as they are here, from the first on. */
  function savedCount(threadId: string, messages: readonly Message[]): number {
    const written = onDisk.get(threadId)?.messages ?? []
    const unsaved = messages.findIndex(
      (message, index) => message !== written[index] || message.pending || finishedHere.has(message),
    )
    return unsaved < 0 ? messages.length : unsaved
  }

  /** The messages that only this window has, with the streaming reply, and the number of saved ones before them. */
  function unsavedPart(threadId: string): { messages: Message[]; savedBefore: number } {
    const savedBefore = savedCount(threadId, state.getState().messagesByThread[threadId] ?? [])
    return { messages: currentMessages(threadId).slice(savedBefore), savedBefore }
  }

  /** The chat's row in the list; in a project that was never listed, what else is known. */
  function findSummary(projectId: string, threadId: string): ThreadSummary | undefined {
    const row = state.getState().threadsByProject[projectId]?.find(({ id }) => id === threadId)
    if (row || unlisted.has(threadId)) return row ?? unlisted.get(threadId)
    const { messages: _, ...record } = onDisk.get(threadId) ?? {}
    return 'id' in record ? record : undefined
  }

  /** Changes the row of a chat, or adds one. A project whose chats were never listed is listed whole when it is opened. */
  function noteSummary(projectId: string, summary: Partial<ThreadSummary> & { id: string }): void {
    const row = {
      ...(findSummary(projectId, summary.id) ?? {
        projectId,
        title: NEW_CHAT,
        createdAt: now(),
        updatedAt: now(),
      }),
      ...summary,
    }
    const { threadsByProject } = state.getState()
    const others = threadsByProject[projectId]?.filter(({ id }) => id !== row.id)
    if (!others) return void unlisted.set(row.id, row)
    const sorted = [row, ...others].sort((a, b) => b.updatedAt - a.updatedAt)
    state.setState({ threadsByProject: { ...threadsByProject, [projectId]: sorted } })
  }

  const titleOf = (projectId: string, threadId: string) => findSummary(projectId, threadId)?.title

  /** Something to see while the whole list is read. */
  async function showLatest(projectId: string): Promise<void> {
    const latest = await bridge.listThreads(projectId, 'latest').catch(() => [])
    if (latest.length === 0) return
    state.setState(({ threadsByProject }) => ({
      threadsByProject: { [projectId]: latest, ...threadsByProject },
    }))
  }

  /** At a start several parts of the window ask for it at once. */
  const loadThreads = (projectId: string): Promise<void> => shareList(projectId, () => listNow(projectId))

  async function listNow(projectId: string): Promise<void> {
    if (!state.getState().threadsByProject[projectId]) await showLatest(projectId)
    const listed = await readList(projectId)
    const ids = new Set(listed.map(({ id }) => id))
    state.setState(({ threadsByProject, messagesByThread, saveFailures }) => {
      // Chats without a message, or whose save failed.
      const unsaved = (threadsByProject[projectId] ?? []).filter(
        ({ id }) => !ids.has(id) && (messagesByThread[id]?.length === 0 || id in saveFailures),
      )
      return { threadsByProject: { ...threadsByProject, [projectId]: [...unsaved, ...listed] } }
    })
    // Another copy of the application may have deleted them, or saved them since the list was made. Only a read can tell.
    const missing = [...onDisk.values()].filter(known => known.projectId === projectId && !ids.has(known.id))
    await Promise.allSettled(missing.map(({ id }) => readThread(projectId, id)))
  }

  /**
   * Reads a chat from the disk, also when the window has it already. What was changed here stays. Calls during a read
   * share one further read: news of another window's reply come faster than a long chat is read.
   */
  const readThread = (projectId: string, threadId: string): Promise<boolean> =>
    shareRead(`${projectId}:${threadId}`, () => readNow(projectId, threadId))

  async function readNow(projectId: string, threadId: string): Promise<boolean> {
    const before = onDisk.get(threadId)
    const thread = await receiveChat(restId => bridge.loadThread(projectId, threadId, restId))
    const isAnswering = state.getState().runningThreads.has(threadId)
    const finished = thread && !isAnswering ? await finishLoaded(thread) : (thread?.messages ?? [])
    // The thread may lack what was saved meanwhile.
    if (onDisk.get(threadId) !== before) return readNow(projectId, threadId)
    if (thread) {
      projectIds.set(threadId, projectId)
      // Messages that only a draft has aren't on the disk.
      const written = new Set(thread.messages.map(({ id }) => id))
      const asRead = new Set(thread.messages)
      for (const message of finished) if (!asRead.has(message)) finishedHere.add(message)
      const drafted = finished.filter(({ id }) => !written.has(id))
      takeOver({ ...thread, messages: finished.filter(({ id }) => written.has(id)) }, known => [
        ...known,
        ...drafted.filter(({ id }) => !known.some(message => message.id === id)),
      ])
    } else if (before) forget(projectId, threadId)
    return Boolean(thread)
  }

  /** The chat was deleted. Nothing of it may come back with a later save, nor with a new chat of the same id. */
  function forget(projectId: string, threadId: string): void {
    stopRetrying(projectId, threadId)
    onDisk.delete(threadId)
    unlisted.delete(threadId)
    state.setState(known => withoutThread(known, projectId, threadId))
  }

  /** The chat as this window has it. */
  function ownCopy(projectId: string, threadId: string): Thread {
    const known = state.getState()
    const row = findSummary(projectId, threadId)
    return {
      ...onDisk.get(threadId),
      id: threadId,
      projectId,
      title: row?.title || titleFor(known.contextByThread[threadId]),
      createdAt: row?.createdAt ?? now(),
      updatedAt: row?.updatedAt ?? now(),
      archivedAt: row?.archivedAt ?? null,
      sessionId: known.sessionByThread[threadId] ?? null,
      nuvroContext: known.contextByThread[threadId],
      ...engineOf(known, threadId),
      messages: currentMessages(threadId),
    }
  }

  /** Merges in what others wrote. `change`: what that did to the messages, if it is known. */
  function takeOver(read: Thread, change: ChangeMessages = messages => messages): void {
    const theirs = { ...read, sessionId: read.sessionId ?? null, archivedAt: read.archivedAt ?? null }
    const { id, projectId } = theirs
    // A later chat with the id of a deleted one has nothing in common with it.
    if (theirs.createdAt > (onDisk.get(id)?.createdAt ?? theirs.createdAt)) forget(projectId, id)
    const before = onDisk.get(id)
    const merged = before ? mergeRecords(before, ownCopy(projectId, id), theirs) : theirs
    onDisk.set(id, theirs)
    state.setState(known => {
      const ours = known.messagesByThread[id]
      const messages = ours ? mergeCopies(before?.messages ?? [], ours, theirs.messages) : theirs.messages
      return {
        messagesByThread: withEntry(known.messagesByThread, id, change(messages)),
        loadFailures: without(known.loadFailures, id),
        sessionByThread: withEntry(known.sessionByThread, id, merged.sessionId),
        contextByThread: withEntry(known.contextByThread, id, merged.nuvroContext),
        ...withEngine(known, id, merged),
      }
    })
    const { title, archivedAt } = merged
    const row = before && findSummary(projectId, id)
    if (row && (row.title !== title || (row.archivedAt ?? null) !== archivedAt))
      noteSummary(projectId, { id, title, archivedAt })
  }

  /** Applies others' change of a chat, also to messages that only this window has. */
  function follow(threadId: string, change: ChangeMessages, fields: Partial<ThreadSummary> = {}): void {
    const known = onDisk.get(threadId)
    if (known) takeOver(overlaid(known, fields, { messages: change(known.messages) }), change)
    else state.setState(shown => withMessages(shown, threadId, change))
  }

  function loadThreadIntoWindow(projectId: string, threadId: string): Promise<boolean> {
    if (state.getState().messagesByThread[threadId]) return Promise.resolve(true)
    return shareLoad(`${projectId}:${threadId}`, () => loadThread(projectId, threadId))
  }

  function loadThread(projectId: string, threadId: string): Promise<boolean> {
    const noteFailure = (failure?: 'missing' | 'failed') =>
      state.setState(({ loadFailures }) => ({
        loadFailures: withEntry(without(loadFailures, threadId), threadId, failure),
      }))
    noteFailure()
    return readThread(projectId, threadId).then(
      isThere => {
        if (!isThere) noteFailure('missing')
        return isThere
      },
      () => {
        noteFailure('failed')
        return false
      },
    )
  }

  function newThread(
    projectId: string,
    { id, context, messages = [], engine = engineDefaults() }: NewThread = {},
  ): string {
    const threadId = id ?? context?.deskKey ?? `t_${crypto.randomUUID()}`
    projectIds.set(threadId, projectId)
    state.setState(known => ({
      threadsByProject: { [projectId]: [], ...known.threadsByProject },
      messagesByThread: {
        ...known.messagesByThread,
        [threadId]: known.messagesByThread[threadId] ?? messages,
      },
      loadFailures: without(known.loadFailures, threadId),
      // A deleted chat with this id may have left its session.
      ...(!known.messagesByThread[threadId] && {
        sessionByThread: without(known.sessionByThread, threadId),
      }),
      contextByThread: withEntry(known.contextByThread, threadId, context),
      ...withEngine(known, threadId, engine),
    }))
    // A chat with a member is listed once it has a message.
    if (threadId.startsWith('t_member_') && messages.length === 0) return threadId
    noteSummary(projectId, {
      id: threadId,
      title: titleFor(context),
      archivedAt: null,
      nuvroContext: context,
      ...engineOf(state.getState(), threadId),
    })
    return threadId
  }

  /** Saves the chat as the window has it. When that fails it rejects, the chat says so, and it is tried again. */
  async function persistThread(
    projectId: string,
    threadId: string,
    changes: Partial<Thread> = {},
  ): Promise<void> {
    try {
      await saveOnce(projectId, threadId, changes)
    } catch (error) {
      retries.schedule(threadId, error, () => persistThread(projectId, threadId, changes))
      throw error
    } finally {
      leave(threadId)
    }
  }

  /** Answers the chat as the main process has saved it; nothing for one that was deleted. */
  async function saveOnce(
    projectId: string,
    threadId: string,
    changes: Partial<Thread>,
  ): Promise<SavedThread | undefined> {
    try {
      return await save(projectId, threadId, changes)
    } catch (refusal) {
      if (String(refusal).includes(CHAT_DELETED)) return void forget(projectId, threadId)
      if (!String(refusal).includes(CHANGED_ELSEWHERE)) throw refusal
      // What is read is taken over at once: the main process counts it as seen.
      await readThread(projectId, threadId)
      return save(projectId, threadId, changes)
    }
  }

  async function save(
    projectId: string,
    threadId: string,
    changes: Partial<Thread>,
  ): Promise<SavedThread | undefined> {
    if (!state.getState().messagesByThread[threadId]) return
    const stored = onDisk.get(threadId)
    const thread = { ...ownCopy(projectId, threadId), updatedAt: now(), ...changes }
    const saved = await send(thread)
    for (const message of thread.messages) finishedHere.delete(message)
    noteSaved(stored, thread)
    stopRetrying(projectId, threadId)
    const { messages } = saved
    if (messages && saved.nuvroContext?.compactedAt !== thread.nuvroContext?.compactedAt)
      takeOver({ ...saved, messages })
    const lastTurn = lastTurnOutcome(thread.messages) ?? undefined
    noteSummary(projectId, { id: threadId, title: saved.title, updatedAt: saved.updatedAt, lastTurn })
    return saved
  }

  /** What is saved already isn't sent again: a long chat would hold up the window at each of its turns. */
  async function send(thread: Thread): Promise<SavedThread> {
    const { id, messages } = thread
    const count = savedCount(id, messages)
    const lastId = messages[count - 1]?.id
    const sendWhole = () => bridge.saveThread(thread)
    if (!lastId) return sendWhole()
    try {
      const end = { ...thread, messages: messages.slice(count), savedStart: { count, lastId } }
      return await bridge.saveThread(end)
    } catch (refusal) {
      if (!String(refusal).includes(OTHER_START)) throw refusal
      return sendWhole()
    }
  }

  /** The disk now has what was sent, merged with what others wrote since `before`. */
  function noteSaved(before: Thread | undefined, sent: Thread): void {
    const latest = onDisk.get(sent.id)
    if (latest)
      onDisk.set(sent.id, {
        ...sent,
        messages: mergeCopies(before?.messages ?? [], sent.messages, latest.messages),
      })
    // Unless it was deleted meanwhile.
    else if (!before) onDisk.set(sent.id, sent)
  }

  function stopRetrying(projectId: string, threadId: string): void {
    if (retries.end(threadId)) onSaveSettled(projectId, threadId)
  }

  return {
    currentMessages,
    unsavedPart,
    findSummary,
    projectOf: (threadId: string): string | undefined => projectIds.get(threadId),
    noteSummary,
    loadThreads,
    readThread,
    follow,
    loadThreadIntoWindow,
    newThread,
    persistThread,
    saveOnce,
    titleOf,
    forget,
    close: retries.close,
  }
}

type ChangeMessages = (messages: Message[]) => Message[]

export interface NewThread {
  id?: string
  context?: NuvroContext
  messages?: Message[]
  engine?: EngineChoice
}

/** What a chat is called when nobody has named it. */
export function titleFromMessages(messages: readonly Message[]): string {
  const first = messages.find(({ role, text }) => role === 'user' && text?.trim())
  return shortHead(first?.text ?? '', LONGEST_TITLE) || NEW_CHAT
}

export const isUnnamed = (title: string | undefined): boolean => !title || title === NEW_CHAT

function titleFor(context: NuvroContext | undefined): string {
  if (context?.teamMember) return `Working with ${context.teamMember}`
  return context?.feature ? `Working on ${context.feature}` : NEW_CHAT
}
