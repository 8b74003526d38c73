/**
 * Takes up turns that a reload or a quit has cut off. What had streamed stays in the chat, with a receipt, and the person
 * can try again; an engine that still works on such a turn is stopped. Turns that run in another window are left alone.
 */
import type { Bridge } from '../../../../../bridge/page'
import type { ChatWindows } from '../chatWindows'
import type { ChatNeighbours } from '../neighbours'
import type { ActiveTurnDraft, ActiveTurnDrafts } from './activeTurnDraft'
import { finishInterruptedPending, withDraftMessages } from './finishMessages'
import { buildInterruptedTurnReceipt } from './interruptedReceipt'

/** After the window's start. */
const FIRST_LOOK_MS = 1200
/** A turn that has just begun, in whatever window, may not have reached the main process yet. */
const YOUNG_MS = 2500

export interface RecoveryNeeds {
  bridge: Partial<Bridge> | undefined
  drafts: ActiveTurnDrafts
  windows: Pick<ChatWindows, 'ask' | 'leaveUnlessShown'>
  isRunningHere: (threadId: string) => boolean
  finishStream: ChatNeighbours['members']['finishStream']
  /** Puts the finished messages into the chat and saves it; `change` gets the chat's present messages. */
  saveThread: (
    draft: ActiveTurnDraft,
    change: (messages: ActiveTurnDraft['messages']) => ActiveTurnDraft['messages'],
  ) => Promise<void>
  now: () => number
}

export type Recovery = ReturnType<typeof createRecovery>

export function createRecovery({
  bridge,
  drafts,
  windows,
  isRunningHere,
  finishStream,
  saveThread,
  now,
}: RecoveryNeeds) {
  let nextLook: ReturnType<typeof setTimeout> | undefined
  let isClosed = false
  const underWay = new Map<string, Promise<void>>()

  function lookIn(delayMs: number): void {
    if (isClosed) return
    clearTimeout(nextLook)
    nextLook = setTimeout(recoverOrphanTurns, delayMs)
  }

  async function recoverOrphanTurns(): Promise<void> {
    let isOneYoung = false
    for (const draft of drafts.readAllActiveTurnDrafts()) {
      if (isClosed) return
      if ((await fateOf(draft)) === 'young') isOneYoung = true
      else await recover(draft)
    }
    if (isOneYoung) lookIn(YOUNG_MS)
  }

  return { lookIn, recoverOrphanTurns, underWay, fateOf, recover, bridge, isRunningHere, windows }
}
