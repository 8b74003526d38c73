/** The chats that the window has read: their lists, their messages, and how they are saved. */
import type { StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { createSingleFlights } from '../../../lib/base/async/singleFlight'
import { CHANGED_ELSEWHERE } from '../../../lib/chat/sharedTexts'
import { lastTurnOutcome } from '../../../lib/threads/lastTurnOutcome'
import { mergeCopies } from '../../../lib/threads/mergeCopies'
import type { Message, NuvroContext, Thread, ThreadSummary } from '../../../types'
import { shortHead } from '../tools/labels/cutText'
import {
  type ChatState,
  type EngineChoice,
  type EngineDefaults,
  engineOf,
  type StreamingReplies,
  withEngine,
  withoutThread,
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
  /** Each chat as it is on the disk, as far as this window knows. What differs in the state was changed here. */
  const onDisk = new Map<string, Thread>()
  const projectIds = new Map<string, string>()

  /** With the reply that is streaming at this moment. */
  function currentMessages(threadId: string): Message[] {
    const messages = state.getState().messagesByThread[threadId] ?? []
    const reply = replies.getState()[threadId]
    return reply ? messages.map(message => (message.id === reply.id ? reply : message)) : messages
  }

  /** Where the part of the chat begins that only this window has. */
  function firstUnsavedId(threadId: string): string | undefined {
    const written = new Set(
      onDisk
        .get(threadId)
        ?.messages.filter(({ pending }) => !pending)
        .map(({ id }) => id),
    )
    return state.getState().messagesByThread[threadId]?.find(({ id }) => !written.has(id))?.id
  }

  const findSummary = (projectId: string, threadId: string) =>
    state.getState().threadsByProject[projectId]?.find(({ id }) => id === threadId)

  /** Also where its project's chats were never listed. */
  const titleOf = (projectId: string, threadId: string) =>
    findSummary(projectId, threadId)?.title || onDisk.get(threadId)?.title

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
    const known = (state.getState().threadsByProject[projectId] ?? []).filter(({ id }) => onDisk.has(id))
    const listed = (await bridge?.listThreads?.(projectId)) ?? []
    state.setState(({ threadsByProject, messagesByThread, saveFailures }) => {
      const ids = new Set(listed.map(({ id }) => id))
      // A chat is saved with its first message, if it can be.
      const unsaved = (threadsByProject[projectId] ?? []).filter(
        ({ id }) => !ids.has(id) && (messagesByThread[id]?.length === 0 || id in saveFailures),
      )
      return { threadsByProject: { ...threadsByProject, [projectId]: [...unsaved, ...listed] } }
    })
    // Another window, or the main process, may have deleted them. Only a read can tell.
    const missing = known.filter(({ id }) => !listed.some(row => row.id === id))
    await Promise.allSettled(missing.map(({ id }) => readThread(projectId, id)))
  }

  /** Reads a chat from the disk, also when the window has it already. What was changed here stays. */
  async function readThread(projectId: string, threadId: string): Promise<boolean> {
    const thread = await bridge?.loadThread?.(projectId, threadId)
    if (!thread) {
      if (onDisk.has(threadId)) forget(projectId, threadId)
      return false
    }
    projectIds.set(threadId, projectId)
    takeOver({ ...thread, messages: await finishLoaded(thread) })
    return true
  }

  /** The chat was deleted. Nothing of it may come back with a later save, nor with a new chat of the same id. */
  function forget(projectId: string, threadId: string): void {
    stopRetrying(projectId, threadId)
    onDisk.delete(threadId)
    state.setState(known => withoutThread(known, threadId))
  }

  /** What others have written. */
  function takeOver(theirs: Thread): void {
    const { id, messages, sessionId = null, nuvroContext } = theirs
    const before = onDisk.get(id)
    onDisk.set(id, theirs)
    state.setState(known => {
      const ours = known.messagesByThread[id]
      const isOurs = (mine: unknown, old: unknown) =>
        before !== undefined && mine !== undefined && mine !== old
      const engine = engineOf(known, id)
      return {
        messagesByThread: {
          ...known.messagesByThread,
          [id]: ours ? mergeCopies(before?.messages ?? [], ours, messages) : messages,
        },
        sessionByThread: isOurs(known.sessionByThread[id], before?.sessionId ?? null)
          ? known.sessionByThread
          : withEntry(known.sessionByThread, id, sessionId),
        contextByThread: isOurs(known.contextByThread[id], before?.nuvroContext)
          ? known.contextByThread
          : withEntry(known.contextByThread, id, nuvroContext),
        ...withEngine(known, id, {
          ...theirs,
          ...Object.fromEntries(
            Object.entries(engine).filter(([name, mine]) => isOurs(mine, before?.[name as keyof Thread])),
          ),
        }),
      }
    })
  }

  /** The same for a part of its messages. */
  function follow(threadId: string, change: (messages: Message[]) => Message[]): void {
    const known = onDisk.get(threadId)
    if (known) onDisk.set(threadId, { ...known, messages: change(known.messages) })
    state.setState(({ messagesByThread }) => {
      const messages = messagesByThread[threadId]
      return messages ? { messagesByThread: withEntry(messagesByThread, threadId, change(messages)) } : {}
    })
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
    onFailure: (error: unknown) => never = rethrow,
    isRetry = false,
  ): Promise<Thread | undefined> {
    if (!bridge?.saveThread) return
    const known = state.getState()
    const summary = findSummary(projectId, threadId)
    const stored = onDisk.get(threadId)
    const thread: Thread = {
      ...stored,
      id: threadId,
      projectId,
      title: titleOf(projectId, threadId) || titleFor(known.contextByThread[threadId]),
      createdAt: summary?.createdAt ?? stored?.createdAt ?? now(),
      updatedAt: now(),
      archivedAt: (summary ?? stored)?.archivedAt ?? null,
      sessionId: known.sessionByThread[threadId] ?? null,
      nuvroContext: known.contextByThread[threadId],
      ...engineOf(known, threadId),
      messages: currentMessages(threadId),
      ...changes,
    }
    const saved = await bridge.saveThread(thread).catch(async refusal => {
      // What is read is taken over at once: the main process counts it as seen.
      if (isRetry || !String(refusal).includes(CHANGED_ELSEWHERE)) return onFailure(refusal)
      if (!(await readThread(projectId, threadId).catch(onFailure))) return undefined
      return saveOnce(projectId, threadId, changes, onFailure, true)
    })
    if (!saved) return
    if (onDisk.get(threadId) === stored) onDisk.set(threadId, thread)
    stopRetrying(projectId, threadId)
    if (saved.nuvroContext?.compactedAt !== thread.nuvroContext?.compactedAt) takeOver(saved)
    const lastTurn = lastTurnOutcome(thread.messages) ?? undefined
    noteSummary(projectId, { id: threadId, title: saved.title, updatedAt: saved.updatedAt, lastTurn })
    return saved
  }

  /** Saves a question and the place of its reply. A long chat isn't sent whole for that. */
  async function saveTurnStart(
    projectId: string,
    threadId: string,
    question: Message,
    awaited: Message,
  ): Promise<void> {
    const stored = onDisk.get(threadId)
    const isRestSaved = stored && firstUnsavedId(threadId) === question.id
    if (!isRestSaved || !bridge?.upsertThreadMessage) return persistThread(projectId, threadId)
    // Both leave at once: the save at the end of a quick turn must not come between them.
    const sent = [question, awaited].map(message => bridge.upsertThreadMessage!(projectId, threadId, message))
    await Promise.all(sent).catch(retryLater(projectId, threadId))
    // The reply goes on here, whatever the disk has of it.
    onDisk.set(threadId, { ...stored, messages: [...stored.messages, question, { ...awaited }] })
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

  return {
    currentMessages,
    firstUnsavedId,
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
    saveTurnStart,
    titleOf,
    forget,
    close: retries.close,
  }
}

const rethrow = (error: unknown): never => {
  throw error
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
