/** What the single keys do. */
import { asksForDecision, isFolded } from '../../../lib/feed/view/state/cardState'
import type { FeedChoice } from '../../../types'
import type { FeedSession } from './session'

/** Answers whether the key did something. `isOnCard`: it went to the focused card itself, not to a control in it. */
export function pressFeedKey(session: FeedSession, key: string, isOnCard: boolean): boolean {
  const action = actionOf(session, key, isOnCard)
  action?.()
  return action !== undefined
}

function actionOf(session: FeedSession, key: string, isOnCard: boolean): (() => void) | undefined {
  if (key === 't') return session.toggleTeam
  const { decisions, view } = session
  const state = session.cards.getState()
  const { focusedId, isShelfOpen, shelfCardId } = view.getState()
  // The shelf lies over the list: nothing is decided that can't be seen.
  if (isShelfOpen) return key === 'e' && shelfCardId ? () => session.openTalk(shelfCardId) : undefined

  const order = session.cardOrder()
  const at = order.indexOf(focusedId ?? '')
  const goTo = (id: string | undefined) => session.focusCard(id ?? null, { reveal: id !== undefined })
  if (key === 'j' && order.length > 0) return () => goTo(order[Math.min(at + 1, order.length - 1)])
  if (key === 'k' && order.length > 0) return () => goTo(order[Math.max(at - 1, 0)])

  const id = order[at]
  if (!id) return undefined
  if (isFolded(state, id)) return key === 'x' ? () => decisions.restore(id) : undefined
  if (key === 'Enter' && isOnCard) return () => session.toggleCard(id)
  if (key === 'e') return () => session.openTalk(id)
  if (!asksForDecision(state, id)) return key === 'x' ? () => decisions.dismiss(id) : undefined

  const choice: FeedChoice | undefined = key === 'a' ? 'approve' : key === 'x' ? 'dismiss' : undefined
  if (!choice) return undefined
  return () => {
    const after = order.slice(at + 1)
    void decisions.decide(id, choice)
    goTo(after.find(other => asksForDecision(state, other)) ?? after[0])
  }
}
