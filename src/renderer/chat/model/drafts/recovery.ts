/**
 * Takes up turns that a reload or a quit has cut off. What had streamed stays in the chat, with a receipt, and the person
 * can try again; an engine that still works on such a turn is stopped. Turns that run in another window are left alone.
 */
import type { StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../../../bridge/page'
import { createSingleFlights } from '../../../../lib/base/async/singleFlight'
import type { ChatWindowState, Message, NuvroTurnReceipt, Thread } from '../../../../types'
import { type ChatState, withEngine } from '../chatState'
import type { ChatWindows } from '../chatWindows'
import type { ChatNeighbours } from '../neighbours'
import { withEntry } from '../records'
import { isUnnamed, type Threads, titleFromMessages } from '../threads'
import type { ActiveTurnDraft, ActiveTurnDrafts } from './activeTurnDraft'
import { finishInterruptedPending, isCutOff, withDraftMessages } from './finishMessages'
import { buildInterruptedTurnReceipt } from './interruptedReceipt'

/** After the window's start, or after a chat with a draft was opened. */
const LOOK_AFTER_MS = 1200
/** A turn that has just begun may not have reached the main process yet. */
const YOUNG_MS = 2500

export interface RecoveryNeeds {
  state: StoreApi<ChatState>
  bridge: Partial<Bridge> | undefined
  drafts: ActiveTurnDrafts
  threads: Pick<Threads, 'loadThreadIntoWindow' | 'newThread' | 'titleOf' | 'persistThread'>
  windows: Pick<ChatWindows, 'ask' | 'leaveUnlessShown'>
  finishStream: ChatNeighbours['finishStream']
  now: () => number
}

export function createRecovery({
  state,
  bridge,
  drafts,
  threads,
  windows,
  finishStream,
  now,
}: RecoveryNeeds) {
  let nextLook: ReturnType<typeof setTimeout> | undefined
  let isClosed = false
  const shareRecovery = createSingleFlights<void>()

  function lookSoon(delayMs = LOOK_AFTER_MS): void {
    clearTimeout(nextLook)
    if (!isClosed) nextLook = setTimeout(recoverOrphanTurns, delayMs)
  }

  async function recoverOrphanTurns(): Promise<void> {
    let isToComeBack = false
    for (const draft of drafts.readAllActiveTurnDrafts()) {
      const whose = whoServes(draft.updatedAt, await windows.ask(draft.threadId))
      if (isClosed) return
      if (state.getState().runningThreads.has(draft.threadId)) continue
      if (whose === 'nobody') await recover(draft).catch(() => {})
      else if (whose === 'perhaps somebody') isToComeBack = true
    }
    if (isToComeBack) lookSoon(YOUNG_MS)
  }

  /** Whether a turn that this page doesn't run is run by another window. */
  function whoServes(
    updatedAt: number | undefined,
    held: ChatWindowState | undefined,
  ): 'nobody' | 'perhaps somebody' | 'a window' {
    // The chat is this window's: the page that stood here before has begun the turn.
    if (held?.editable && held.ownerWindowId !== null) return 'nobody'
    if (held?.active) return 'perhaps somebody'
    if (held?.editable === false) return 'a window'
    return now() - (updatedAt ?? 0) < YOUNG_MS ? 'perhaps somebody' : 'nobody'
  }

  function recover(draft: ActiveTurnDraft): Promise<void> {
    return shareRecovery(draft.threadId, () => takeUp(draft))
  }

  async function takeUp(draft: ActiveTurnDraft): Promise<void> {
    const { projectId, threadId, requestId } = draft
    if (requestId) bridge?.abortChat?.(requestId, 'system')

    const isThere = await threads.loadThreadIntoWindow(projectId, threadId)
    // What can't be read isn't written over; its draft waits for a better day.
    if (!isThere && state.getState().loadFailures[threadId] === 'failed') return
    if (!isThere)
      threads.newThread(projectId, { id: threadId, context: draft.nuvroContext, engine: engineOf(draft) })

    const receipt = draft.messages.some(({ pending }) => pending) ? await persistReceipt(draft) : undefined
    let messages: Message[] = []
    state.setState(known => {
      const all = withDraftMessages(known.messagesByThread[threadId] ?? [], draft.messages)
      messages = finishInterruptedPending(all, { finishStream, receipt })
      return {
        messagesByThread: { ...known.messagesByThread, [threadId]: messages },
        sessionByThread: withEntry(known.sessionByThread, threadId, draft.sessionId),
        queuedByThread: withQueued(known.queuedByThread, draft),
        ...withEngine(known, threadId, engineOf(draft) ?? {}),
      }
    })
    const title = threads.titleOf(projectId, threadId)
    const named = titleFromMessages(messages)
    await threads.persistThread(projectId, threadId, {
      title: isUnnamed(title) ? (isUnnamed(named) ? 'Recovered chat' : named) : title,
    })
    drafts.clearActiveTurnDraft(projectId, threadId)
    windows.leaveUnlessShown(threadId)
  }

  /** With the path of its file, where it could be written. */
  async function persistReceipt(draft: ActiveTurnDraft): Promise<NuvroTurnReceipt> {
    const receipt = buildInterruptedTurnReceipt(draft, now())
    return (await bridge?.persistInterruptedTurnReceipt?.(receipt).catch(() => undefined)) ?? receipt
  }

  return {
    lookSoon,
    recoverOrphanTurns,

    /** Before a new turn begins: a reply that was cut off doesn't stay open above it. */
    async settle(projectId: string, threadId: string): Promise<void> {
      const isOpen = state.getState().messagesByThread[threadId]?.some(isCutOff)
      const draft = isOpen && drafts.readActiveTurnDraft(projectId, threadId)
      if (draft) await recover(draft)
    },

    /** The messages of a chat as it is read from the disk. A reply that nobody serves any more is shown as cut off at once. */
    async finishLoaded({ projectId, id, messages }: Thread): Promise<Message[]> {
      if (!messages.some(({ pending }) => pending) && !drafts.readActiveTurnDraft(projectId, id))
        return messages
      const held = await windows.ask(id)
      const draft = drafts.readActiveTurnDraft(projectId, id)
      if (draft) lookSoon()
      const known = draft ? withDraftMessages(messages, draft.messages) : messages
      const isServed = whoServes(draft?.updatedAt, held) !== 'nobody'
      return isServed ? known : finishInterruptedPending(known, { finishStream })
    },

    close(): void {
      isClosed = true
      clearTimeout(nextLook)
    },
  }
}

export type Recovery = ReturnType<typeof createRecovery>

/** They wait for the person, or for the end of the next reply. */
const withQueued = (known: ChatState['queuedByThread'], { threadId, queued = [] }: ActiveTurnDraft) =>
  queued.length > 0 ? { ...known, [threadId]: [...queued, ...(known[threadId] ?? [])] } : known

const engineOf = ({ backend, codexModel, claudeModel, cursorModel }: ActiveTurnDraft) =>
  backend && { backend, codexModel, claudeModel, cursorModel }
