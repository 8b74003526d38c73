/** Connects a feed on the screen to the page's relay. */
import { type FeedSnapshotRelay, SNAPSHOT_CARDS } from '../../../lib/feed/relay/feedSnapshotRelay'
import { nameOf } from '../../../lib/feed/view/conversation'
import { asksForDecision, shownIds } from '../../../lib/feed/view/state/cardState'
import type { FeedSession } from './session'

export function joinRelay(session: FeedSession, relay: FeedSnapshotRelay, projectId: string): () => void {
  const { cards, view, team, rounds, decisions } = session

  function publish(): void {
    const state = cards.getState()
    if (state.lists.all.status !== 'ready') return
    const { theme, counts } = view.getState()
    const ids = shownIds(state, 'all', decisions.hidden)
    relay.setFeedSnapshot({
      projectId,
      goal: theme?.text ?? '',
      awake: (team.state.getState().members ?? []).filter(({ on }) => on).map(({ name }) => name),
      thinking: rounds.state.getState().place !== null,
      waitingOnYou: counts.needs_decision ?? ids.filter(id => asksForDecision(state, id)).length,
      cards: ids.slice(0, SNAPSHOT_CARDS).map(id => {
        const card = state.byId[id]!
        return {
          title: card.title || card.body,
          author: nameOf(card.author),
          needsDecision: asksForDecision(state, id),
          state: card.state,
        }
      }),
    })
  }

  const stops = [
    ...[cards, view, team.state, rounds.state].map(store => store.subscribe(publish)),
    relay.listenFeedCommands(
      command => void (command.type === 'refresh' ? session.askForIdeas() : session.saveTheme(command.text)),
    ),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
