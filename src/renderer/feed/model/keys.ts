/** What the single keys do. */
import { asksForDecision, isFolded } from '../../../lib/feed/view/state/cardState'
import type { FeedChoice } from '../../../types'
import { UNREAD_MS } from '../../ui/yieldToClicks'
import type { FeedSession } from './session'

/** Answers whether the key did something. `isOnCard`: the focused card itself got the key, not a control in it. */
export function pressFeedKey(session: FeedSession, key: string, isOnCard: boolean): boolean {
  const action = actionOf(session, key, isOnCard)
  action?.()
  return action !== undefined
}

function actionOf(session: FeedSession, key: string, isOnCard: boolean): (() => void) | undefined {
  if (key === 't') return session.toggleTeam
  const { view, live } = session
  const { focusedId, isShelfOpen, shelfCardId } = view.getState()
  // The shelf covers the list, whose cards can't be decided unseen.
  if (isShelfOpen) return key === 'e' && shelfCardId ? () => session.openTalk(shelfCardId) : undefined

  const order = session.cardOrder()
  const at = order.indexOf(focusedId ?? '')
  const goTo = (id: string | undefined) => () => {
    live.decidedAt = Number.NEGATIVE_INFINITY
    session.focusCard(id ?? null, { reveal: id !== undefined })
  }
  if (key === 'j' && order.length > 0) return goTo(order[Math.min(at + 1, order.length - 1)])
  if (key === 'k' && order.length > 0) return goTo(order[Math.max(at - 1, 0)])

  const id = order[at]
  const act = id && actionOnCard(session, key, id, isOnCard)
  if (!act) return undefined
  // Scrolled away, the card is first shown again.
  return live.isInView(id) ? act : goTo(id)
}

function actionOnCard(
  session: FeedSession,
  key: string,
  id: string,
  isOnCard: boolean,
): (() => void) | undefined {
  const { decisions } = session
  const state = session.cards.getState()
  if (isFolded(state, id)) return key === 'x' ? () => decisions.restore(id) : undefined
  if (key === 'Enter' && isOnCard) return () => session.toggleCard(id)
  if (key === 'e') return () => session.openTalk(id)
  if (!asksForDecision(state, id)) return key === 'x' ? () => decisions.dismiss(id) : undefined
  const choice: FeedChoice | undefined = key === 'a' ? 'approve' : key === 'x' ? 'dismiss' : undefined
  return choice && (() => decide(session, id, choice))
}

/** Goes on to the next card. For a moment the same key does nothing, as the person can't have read that one yet. */
function decide(session: FeedSession, id: string, choice: FeedChoice): void {
  const { cards, decisions, live } = session
  if (performance.now() - live.decidedAt < UNREAD_MS) return
  live.decidedAt = performance.now()
  const order = session.cardOrder()
  const after = order.slice(order.indexOf(id) + 1)
  const state = cards.getState()
  void decisions.decide(id, choice)
  const next = after.find(other => asksForDecision(state, other)) ?? after[0]
  session.focusCard(next ?? null, { reveal: next !== undefined })
}
