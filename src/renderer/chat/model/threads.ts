/** The chats that the window has read: their lists, their messages, and how they are saved. */
import type { StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { createSingleFlights } from '../../../lib/base/async/singleFlight'
import { unionMessages } from '../../../lib/threads/keptChats'
import { lastTurnOutcome } from '../../../lib/threads/lastTurnOutcome'
import { afterCut } from '../../../lib/threads/mergeRoom'
import type { Message, NuvroContext, Thread, ThreadSummary } from '../../../types'
import { shortHead } from '../tools/labels/cutText'
import {
  type ChatState,
  type EngineChoice,
  type EngineDefaults,
  engineOf,
  type StreamingReplies,
  withEngine,
} from './chatState'
import { withEntry, without } from './records'
import { createSaveRetries } from './saveRetries'

const NEW_CHAT = 'New chat'
const LONGEST_TITLE = 60

export interface ThreadsNeeds {
  state: StoreApi<ChatState>
  replies: StoreApi<StreamingReplies>
  bridge: Partial<Bridge> | undefined
  engineDefaults: () => EngineDefaults
  /** The messages of a saved chat as they are shown: replies that nobody serves any more are finished. */
  finishLoaded: (thread: Thread) => Promise<Message[]>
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
  onSaveSettled,
  now,
}: ThreadsNeeds) {
  const retries = createSaveRetries(state)
  const shareLoad = createSingleFlights<boolean>()
  /** What a saved chat holds beyond what the window knows of. It has to come back with the next save. */
  const savedRecords = new Map<string, Omit<Thread, 'messages'>>()
  const projectIds = new Map<string, string>()
  /** The last message of each chat that is on the disk as it is here. */
  const savedUpTo = new Map<string, string | undefined>()

  /** With the reply that is streaming at this moment. */
  function currentMessages(threadId: string): Message[] {
    const messages = state.getState().messagesByThread[threadId] ?? []
    const reply = replies.getState()[threadId]
    return reply ? messages.map(message => (message.id === reply.id ? reply : message)) : messages
  }

  /** Where the part of the chat begins that only this window has. */
  function firstUnsavedId(threadId: string): string | undefined {
    const messages = state.getState().messagesByThread[threadId] ?? []
    return messages[messages.findLastIndex(({ id }) => id === savedUpTo.get(threadId)) + 1]?.id
  }

  const findSummary = (projectId: string, threadId: string) =>
    state.getState().threadsByProject[projectId]?.find(({ id }) => id === threadId)

  /** Changes the row of a chat, or adds one. A project whose chats were never listed is listed whole when it is opened. */
  function noteSummary(projectId: string, summary: Partial<ThreadSummary> & { id: string }): void {
    state.setState(({ threadsByProject }) => {
      const rows = threadsByProject[projectId]
      if (!rows) return {}
      const known = rows.find(({ id }) => id === summary.id)
      const row = {
        ...(known ?? { projectId, title: NEW_CHAT, createdAt: now(), updatedAt: now() }),
        ...summary,
      }
      const others = rows.filter(other => other !== known)
      const sorted = [row, ...others].sort((a, b) => b.updatedAt - a.updatedAt)
      return { threadsByProject: { ...threadsByProject, [projectId]: sorted } }
    })
  }

  /** Something to see while the whole list is read. */
  async function showLatest(projectId: string): Promise<void> {
    const latest = await bridge?.listThreads?.(projectId, 'latest').catch(() => [])
    if (!latest?.length) return
    state.setState(({ threadsByProject }) => ({
      threadsByProject: { [projectId]: latest, ...threadsByProject },
    }))
  }

  async function loadThreads(projectId: string): Promise<void> {
    if (!state.getState().threadsByProject[projectId]) await showLatest(projectId)
    const listed = (await bridge?.listThreads?.(projectId)) ?? []
    state.setState(({ threadsByProject, messagesByThread, saveFailures }) => {
      const ids = new Set(listed.map(({ id }) => id))
      // A chat is saved with its first message, if it can be.
      const unsaved = (threadsByProject[projectId] ?? []).filter(
        ({ id }) => !ids.has(id) && (messagesByThread[id]?.length === 0 || id in saveFailures),
      )
      return { threadsByProject: { ...threadsByProject, [projectId]: [...unsaved, ...listed] } }
    })
  }

  /** Reads a chat from the disk, also when the window has it already. A running or unsaved chat keeps its messages. */
  async function readThread(projectId: string, threadId: string): Promise<boolean> {
    if (threadId in state.getState().saveFailures) return true
    const thread = await bridge?.loadThread?.(projectId, threadId)
    if (!thread) return false
    projectIds.set(threadId, projectId)
    const messages = await finishLoaded(thread)
    noteSaved(thread)
    state.setState(known => ({
      messagesByThread: {
        ...known.messagesByThread,
        [threadId]: (known.runningThreads.has(threadId) && known.messagesByThread[threadId]) || messages,
      },
      sessionByThread: withEntry(known.sessionByThread, threadId, thread.sessionId),
      contextByThread: withEntry(known.contextByThread, threadId, thread.nuvroContext),
      ...withEngine(known, threadId, thread),
    }))
    return true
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
    await saveOnce(projectId, threadId, changes, retryLater(projectId, threadId, changes))
  }

  /** Answers the chat as the main process has saved it. */
  async function saveOnce(
    projectId: string,
    threadId: string,
    changes: Partial<Thread>,
    onFailure?: (error: unknown) => never,
  ): Promise<Thread | undefined> {
    if (!bridge?.saveThread) return
    const known = state.getState()
    const summary = findSummary(projectId, threadId)
    const thread: Thread = {
      ...savedRecords.get(threadId),
      id: threadId,
      projectId,
      title: summary?.title || titleFor(known.contextByThread[threadId]),
      createdAt: summary?.createdAt ?? now(),
      updatedAt: now(),
      archivedAt: summary?.archivedAt ?? null,
      sessionId: known.sessionByThread[threadId] ?? null,
      nuvroContext: known.contextByThread[threadId],
      ...engineOf(known, threadId),
      messages: currentMessages(threadId),
      ...changes,
    }
    const saved = await saveOverNews(thread).catch(onFailure)
    noteSaved(thread)
    stopRetrying(projectId, threadId)
    if (!saved) return
    if (saved.nuvroContext?.compactedAt !== thread.nuvroContext?.compactedAt) takeOverCompaction(saved)
    const lastTurn = lastTurnOutcome(thread.messages) ?? undefined
    noteSummary(projectId, { id: threadId, title: saved.title, updatedAt: saved.updatedAt, lastTurn })
    return saved
  }

  /** The room was compacted since this window read it. Its next turn begins a session that reads the brief. */
  function takeOverCompaction({ id, messages, nuvroContext, sessionId = null }: Thread): void {
    state.setState(known => ({
      messagesByThread: withEntry(
        known.messagesByThread,
        id,
        afterCut(messages, known.messagesByThread[id] ?? []),
      ),
      contextByThread: withEntry(known.contextByThread, id, nuvroContext),
      sessionByThread: withEntry(known.sessionByThread, id, sessionId),
    }))
  }

  /** Saves a question and the place of its reply. A long chat isn't sent whole for that. */
  async function saveTurnStart(
    projectId: string,
    threadId: string,
    question: Message,
    awaited: Message,
  ): Promise<void> {
    const isRestSaved = savedRecords.has(threadId) && firstUnsavedId(threadId) === question.id
    if (!isRestSaved || !bridge?.upsertThreadMessage) return persistThread(projectId, threadId)
    // Both leave at once: the save at the end of a quick turn must not come between them.
    const sent = [question, awaited].map(message => bridge.upsertThreadMessage!(projectId, threadId, message))
    await Promise.all(sent).catch(retryLater(projectId, threadId))
    savedUpTo.set(threadId, question.id)
  }

  function retryLater(projectId: string, threadId: string, changes?: Partial<Thread>) {
    return (error: unknown): never => {
      retries.schedule(threadId, error, () => persistThread(projectId, threadId, changes))
      throw error
    }
  }

  function stopRetrying(projectId: string, threadId: string): void {
    if (retries.end(threadId)) onSaveSettled(projectId, threadId)
  }

  function noteSaved({ messages, ...record }: Thread): void {
    savedRecords.set(record.id, record)
    const open = messages.findIndex(({ pending }) => pending)
    savedUpTo.set(record.id, (open < 0 ? messages : messages.slice(0, open)).at(-1)?.id)
  }

  /** A save is refused when another window has added to the chat since this one read it. Nothing of either gets lost. */
  async function saveOverNews(thread: Thread): Promise<Thread | undefined> {
    try {
      return await bridge!.saveThread!(thread)
    } catch (refusal) {
      const stored = await bridge?.loadThread?.(thread.projectId, thread.id)
      const ours = new Set(thread.messages.map(({ id }) => id))
      if (!stored?.messages.some(({ id }) => !ours.has(id))) throw refusal
      const messages = unionMessages(stored.messages, thread.messages)
      const saved = await bridge!.saveThread!({ ...thread, messages })
      state.setState(known => ({
        messagesByThread: {
          ...known.messagesByThread,
          [thread.id]: unionMessages(stored.messages, known.messagesByThread[thread.id]),
        },
      }))
      return saved
    }
  }

  return {
    currentMessages,
    firstUnsavedId,
    findSummary,
    projectOf: (threadId: string): string | undefined => projectIds.get(threadId),
    noteSummary,
    loadThreads,
    readThread,
    loadThreadIntoWindow,
    newThread,
    persistThread,
    saveOnce,
    saveTurnStart,
    forgetUnsaved: stopRetrying,
    close: retries.close,
  }
}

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
