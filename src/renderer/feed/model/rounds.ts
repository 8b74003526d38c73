/** Asks the members who are awake for more, and follows them while they write. */
import { createStore } from 'zustand/vanilla'
import { withMember, withoutMember } from '../../../lib/base/records'
import type { FeedPingEvent } from '../../../lib/feed/view/read/events'
import { type FeedDraft, withPingEvent } from '../../../lib/feed/view/state/drafts'
import { plainTeamWords } from '../../../lib/feed/view/words/plainWords'
import { failureLine, restLine } from '../../../lib/feed/view/words/statusLines'
import type { FeedPingReason } from '../../../types'
import type { FeedCore } from './core'
import type { FeedLists } from './lists'

export interface RoundState {
  /** Where the running round was asked for. */
  place: FeedDraft['place'] | null
  /** Members, by name. */
  thinking: ReadonlySet<string>
  drafts: readonly FeedDraft[]
  /** Why the last round brought nothing. */
  rest: string | null
}

const MENTION_MS = 6000

export type FeedRounds = ReturnType<typeof createRounds>

export function createRounds({ client, cards, view, live, takeCard }: FeedCore, { refresh }: FeedLists) {
  const state = createStore<RoundState>(() => ({ place: null, thinking: new Set(), drafts: [], rest: null }))
  let cancel: ((stop?: boolean) => void) | undefined

  async function ping(reason: FeedPingReason, member?: string): Promise<void> {
    if (state.getState().place) return
    const place = reason === 'scroll' || reason === 'more' ? 'end' : 'top'
    state.setState({ place, rest: null })
    live.isWatchingRound = true
    let hasBrought = false

    function hear(event: FeedPingEvent): void {
      const { drafts, thinking } = state.getState()
      state.setState({ drafts: withPingEvent(drafts, event, place) })
      if (event.kind === 'member_started' && event.member)
        state.setState({ thinking: withMember(thinking, event.member) })
      if (event.kind === 'member_done') {
        state.setState({ thinking: withoutMember(thinking, event.member ?? '') })
        tellTrouble(event.member, event.needsSignIn ? 'Sign in to the engine first.' : event.error)
      }
      if (event.kind === 'error') tellTrouble(event.member, failureLine(event))
      if (event.kind === 'card_changed') takeCard(event.card)
      if (event.kind === 'card_changed' || event.kind === 'card_done') hasBrought = true
      if (event.kind === 'card_done') void refresh()
      // Some tools repeat the reason given, which explains nothing.
      if (event.kind === 'done')
        void end(hasBrought ? null : restLine(/\s/.test(event.reason ?? '') ? event.reason : null))
    }

    const result = await client.pingStream(reason, hear, member)
    if (!result.ok) return end(result.error.unavailable ? restLine(null) : failureLine(result.error))
    const { streaming, pinged, reason: why } = result.data
    if (!streaming)
      return end(pinged > 0 ? 'The team was asked. New cards will come by themselves' : restLine(why))
    cancel = result.data.cancel
    if (!live.isMounted) cancel()
  }

  function tellTrouble(member: string | null, words: string | null): void {
    if (words) view.setState({ status: `${member ? `${member}: ` : ''}${plainTeamWords(words)}` })
  }

  /** Shows a line for a moment. */
  function mention(line: string): void {
    view.setState(({ status }) => ({ status: status ?? line }))
    setTimeout(() => view.setState(({ status }) => ({ status: status === line ? null : status })), MENTION_MS)
  }

  async function end(rest: string | null): Promise<void> {
    cancel = undefined
    if (rest && state.getState().place === 'top') mention(rest)
    state.setState({ rest, thinking: new Set() })
    await refresh()
    live.isWatchingRound = false
    // A card written at the end stays there, in its draft's row.
    state.setState(({ drafts }) => ({ place: null, drafts: drafts.filter(({ cardId }) => cardId) }))
  }

  /** Replaces top drafts by their cards. */
  const forgetArrived = () =>
    cards.subscribe(({ byId }) => {
      const { drafts } = state.getState()
      const left = drafts.filter(({ place, cardId }) => place === 'end' || !cardId || !byId[cardId])
      if (left.length < drafts.length) state.setState({ drafts: left })
    })

  return {
    state,
    ping,
    stop(): void {
      if (!cancel) return
      cancel(true)
      void end(null)
    },
    /** Members write on when the view closes. */
    start(): () => void {
      const unsubscribe = forgetArrived()
      return () => {
        unsubscribe()
        cancel?.()
      }
    },
  }
}
