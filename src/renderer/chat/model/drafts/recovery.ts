/**
 * Takes up turns that a reload, a quit or a crash has cut off. What had streamed stays in the chat, with a receipt, and
 * the person can try again; an engine that still works on such a turn is stopped. The main process gives each of them to
 * one window only, and none that another window still runs.
 */
import type { StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../../../bridge/page'
import { createSingleFlights } from '../../../../lib/base/async/singleFlight'
import { withEntry } from '../../../../lib/base/records'
import { HOME_PLAYER_BACKEND } from '../../../../lib/homePlayer/identity'
import { draftKeyOf } from '../../../../lib/threads/drafts/draftKey'
import type { Message, NuvroTurnReceipt, Thread, TurnDraft } from '../../../../types'
import { type ChatState, withEngine } from '../chatState'
import type { ChatWindows } from '../chatWindows'
import type { ChatNeighbours } from '../neighbours'
import { isUnnamed, type Threads, titleFromMessages } from '../threads'
import type { KeepDraft } from './draftKeeping'
import { finishInterruptedPending, isCutOff, withDraftMessages } from './finishMessages'
import { buildInterruptedTurnReceipt } from './interruptedReceipt'

/** After the window's start, or after such a chat was opened. Until then every window takes up what it shows. */
const LOOK_AFTER_MS = 1200

export interface RecoveryNeeds {
  state: StoreApi<ChatState>
  bridge: Pick<Bridge, 'takeCutOffTurns' | 'abortChat' | 'persistInterruptedTurnReceipt'>
  keepDraft: KeepDraft
  threads: Pick<
    Threads,
    'loadThreadIntoWindow' | 'readThread' | 'newThread' | 'titleOf' | 'persistThread' | 'saveOnce'
  >
  windows: Pick<ChatWindows, 'leaveUnlessShown'>
  /** This page runs a turn there, or has yet to save its end. */
  isOwn: (threadId: string) => boolean
  finishStream: ChatNeighbours['finishStream']
  now: () => number
}

export function createRecovery({
  state,
  bridge,
  keepDraft,
  threads,
  windows,
  isOwn,
  finishStream,
  now,
}: RecoveryNeeds) {
  let nextLook: ReturnType<typeof setTimeout> | undefined
  let isClosed = false
  const shareRecovery = createSingleFlights<void>()
  /** Projects by chat: its reply is shown as cut off, but is still open on the disk. */
  const openOnDisk = new Map<string, string>()

  function lookSoon(): void {
    clearTimeout(nextLook)
    if (!isClosed) nextLook = setTimeout(recoverOrphanTurns, LOOK_AFTER_MS)
  }

  async function recoverOrphanTurns(): Promise<void> {
    for (const turn of await cutOffTurns()) if (!isClosed) await recover(turn).catch(() => {})
    for (const [threadId, projectId] of openOnDisk) {
      // Another window may have ended the reply, and have its words, since the chat was read.
      await threads.readThread(projectId, threadId).catch(() => {})
      openOnDisk.delete(threadId)
      const isShown = state.getState().messagesByThread[threadId] && !isOwn(threadId)
      // The next save makes up for a failed one.
      if (isShown) await threads.saveOnce(projectId, threadId, {}).catch(() => {})
      windows.leaveUnlessShown(threadId)
    }
  }

  /** No `key`: of all chats. */
  async function cutOffTurns(key?: string): Promise<TurnDraft[]> {
    const turns = await bridge.takeCutOffTurns(key).catch(() => [])
    return (turns ?? []).filter(({ threadId }) => !isOwn(threadId))
  }

  const recover = (turn: TurnDraft) => shareRecovery(turn.threadId, () => takeUp(turn))

  async function takeUp(turn: TurnDraft): Promise<void> {
    const { projectId, threadId, requestId } = turn
    const key = draftKeyOf(projectId, threadId)
    if (requestId) bridge.abortChat(requestId, 'system')

    const isThere = await threads.loadThreadIntoWindow(projectId, threadId)
    // A chat that can't be read isn't written over; its turn is taken up later.
    if (!isThere && state.getState().loadFailures[threadId] === 'failed') return
    // A deleted chat has no turn any more.
    if (isThere || (!turn.isSaved && (await cutOffTurns(key)).length > 0)) await finish(turn, isThere)
    keepDraft({ key, turn: null })
    windows.leaveUnlessShown(threadId)
  }

  async function finish(turn: TurnDraft, isThere: boolean): Promise<void> {
    const { projectId, threadId } = turn
    const engine = engineOf(turn)
    if (!isThere) threads.newThread(projectId, { id: threadId, context: turn.nuvroContext, engine })
    const shown = () => {
      const messages = state.getState().messagesByThread[threadId]
      return messages && withDraftMessages(messages, turn.messages)
    }
    const isOpen = shown()?.some(({ pending }) => pending)
    const receipt = isOpen ? await persistReceipt(turn) : undefined
    const open = shown()
    // The person has deleted it meanwhile.
    if (!open) return
    const messages = finishInterruptedPending(open, { finishStream, receipt })
    state.setState(known => ({
      messagesByThread: { ...known.messagesByThread, [threadId]: messages },
      sessionByThread: withEntry(known.sessionByThread, threadId, turn.sessionId),
      ...withEngine(known, threadId, engine ?? {}),
    }))
    const title = threads.titleOf(projectId, threadId)
    const named = titleFromMessages(messages)
    await threads.persistThread(projectId, threadId, {
      title: isUnnamed(title) ? (isUnnamed(named) ? 'Recovered chat' : named) : title,
    })
  }

  /** The receipt has its file's path if it could be written. */
  async function persistReceipt(turn: TurnDraft): Promise<NuvroTurnReceipt> {
    const receipt = buildInterruptedTurnReceipt(turn, now())
    // Engines that look for faults read these files, which hold what was asked.
    if (turn.backend === HOME_PLAYER_BACKEND) return receipt
    return bridge.persistInterruptedTurnReceipt(receipt).catch(() => receipt)
  }

  return {
    lookSoon,
    recoverOrphanTurns,

    /** Before a new turn begins: a reply that was cut off doesn't stay open above it. */
    async settle(projectId: string, threadId: string): Promise<void> {
      if (!state.getState().messagesByThread[threadId]?.some(isCutOff)) return
      for (const turn of await cutOffTurns(draftKeyOf(projectId, threadId))) await recover(turn)
    },

    /** The messages of a chat as it is read from the disk. A reply that nobody serves any more is shown as cut off at once. */
    async finishLoaded({ projectId, id, messages }: Thread): Promise<Message[]> {
      if (isOwn(id)) return messages
      const turns = await bridge.takeCutOffTurns(draftKeyOf(projectId, id)).catch(() => [])
      if (turns === null || isOwn(id)) return messages
      const turn = turns?.[0]
      if (!turn && !messages.some(({ pending }) => pending)) return messages
      lookSoon()
      if (!turn) openOnDisk.set(id, projectId)
      return finishInterruptedPending(withDraftMessages(messages, turn?.messages ?? []), { finishStream })
    },

    close(): void {
      isClosed = true
      clearTimeout(nextLook)
    },
  }
}

export type Recovery = ReturnType<typeof createRecovery>

const engineOf = ({ backend, codexModel, claudeModel, cursorModel }: TurnDraft) =>
  backend && { backend, codexModel, claudeModel, cursorModel }
