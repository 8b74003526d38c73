/** Approving, dismissing and taking that back. Each shows at once, before the source has answered. */
import { createKeyedQueue } from '../../../lib/base/async/keyedQueue'
import { jsonOf } from '../../../lib/base/json/json'
import { each, text } from '../../../lib/feed/view/read/rules'
import { asksForDecision, isFolded } from '../../../lib/feed/view/state/cardState'
import { failureLine } from '../../../lib/feed/view/words/statusLines'
import type { FeedChoice } from '../../../types'
import { windowStorage } from '../../windowStorage'
import type { FeedCore } from './core'
import type { FeedLists } from './lists'

/** How long a card stays at least. Folded cards offer "Undo" meanwhile. */
const HOLD_MS = { approve: 1200, dismiss: 1200, fold: 6000 }
const LOOK_AGAIN_MS = 500
const MOST_KEPT = 500

export function createDecisions(
  { client, cards, view, dispatch, live, takeCard, showError }: FeedCore,
  { refresh }: FeedLists,
) {
  const storageKey = `tarquen:feed-dismissed:v1:${client.key}`
  const stored = () => each(jsonOf(windowStorage.read(storageKey) ?? ''), text)
  /** Not every source can keep a dismissal, so this computer does too. */
  const hidden = new Set(stored())
  const inOrder = createKeyedQueue()
  /** A decision that is tried again carries its first key, and so is never taken twice. */
  const keys = new Map<string, string>()
  const timers = new Map<string, ReturnType<typeof setTimeout>>()
  const heldInPlace = new Set<string>()
  const listeners = new Set<(id: string, choice: FeedChoice) => void>()

  async function decide(id: string, choice: FeedChoice): Promise<void> {
    if (!asksForDecision(cards.getState(), id)) return
    dispatch({ type: 'decided', id, choice })
    for (const listener of listeners) listener(id, choice)
    const decision = `${choice} ${id}`
    const key = keys.get(decision) ?? crypto.randomUUID()
    keys.set(decision, key)
    const result = await client.decide(id, choice, key)
    if (result.ok) {
      keys.delete(decision)
      dispatch({ type: 'decisionSettled', id, waiting: result.data.waiting })
      takeCard(result.data.card)
      leaveLater(id, HOLD_MS[choice])
    } else {
      const message = `Your decision was not saved. ${failureLine(result.error)}`
      dispatch({ type: 'decisionFailed', id, message })
      // Out of sight, the card itself can't show it.
      if (!live.visibleIds.includes(id)) view.setState({ status: message })
    }
    if (result.ok || result.error.status === 409) await refresh()
  }

  function dismiss(id: string): void {
    const { byId, marks, exits } = cards.getState()
    if (byId[id]?.needsDecision !== false || marks[id] || exits[id]) return
    dispatch({ type: 'folded', id })
    keep(id, true)
    leaveLater(id, HOLD_MS.fold)
    // If this fails, this computer still hides it.
    void inOrder(id, () => client.dismiss(id))
  }

  async function restore(id: string): Promise<void> {
    if (!isFolded(cards.getState(), id) || cards.getState().exits[id]?.phase === 'closing') return
    clearTimeout(timers.get(id))
    keep(id, false)
    dispatch({ type: 'restored', id })
    const result = await inOrder(id, () => client.dismiss(id, true))
    if (!result.ok && !result.error.unavailable) showError(id, failureLine(result.error))
  }

  function keep(id: string, isDismissed: boolean): void {
    if (isDismissed) hidden.add(id)
    else hidden.delete(id)
    // Another window may have added to it.
    const others = stored().filter(other => other !== id)
    windowStorage.write(
      storageKey,
      JSON.stringify([...others, ...(isDismissed ? [id] : [])].slice(-MOST_KEPT)),
    )
  }

  function leaveLater(id: string, ms: number): void {
    clearTimeout(timers.get(id))
    timers.set(
      id,
      setTimeout(() => leave(id), ms),
    )
  }

  function leave(id: string): void {
    const exit = cards.getState().exits[id]
    if (!exit || !live.isMounted) return
    const mustStay = heldInPlace.has(id) || view.getState().talkId === id || !live.mayLeave(id)
    if (mustStay) {
      if (exit.phase === 'hold') dispatch({ type: 'exitWentOn', id, phase: 'rest' })
      leaveLater(id, LOOK_AGAIN_MS)
    } else if (live.visibleIds.includes(id) && exit.phase !== 'closing') {
      dispatch({ type: 'exitWentOn', id, phase: 'closing' })
      // The row reports when it has closed, unless it is scrolled away.
      leaveLater(id, LOOK_AGAIN_MS)
    } else dispatch({ type: 'left', id })
  }

  return {
    hidden: hidden as ReadonlySet<string>,
    decide,
    dismiss,
    restore,
    hold: (id: string, isHeld: boolean) => void (isHeld ? heldInPlace.add(id) : heldInPlace.delete(id)),
    onDecided(listener: (id: string, choice: FeedChoice) => void): () => void {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
}
