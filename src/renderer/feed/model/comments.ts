/** What the person adds to the feed in the open: posts, reactions, comments, and comments turned into work. */
import { createStore } from 'zustand/vanilla'
import { createKeyedQueue } from '../../../lib/base/async/keyedQueue'
import { joinReplies } from '../../../lib/feed/view/conversation'
import type { FeedCard } from '../../../lib/feed/view/records'
import { put } from '../../../lib/feed/view/state/reducer'
import { failureLine } from '../../../lib/feed/view/words/statusLines'
import type { FeedCore } from './core'
import type { FeedLists } from './lists'

/** The comment that is being started as work, or failed to with `message`. */
export interface WorkStart {
  replyId: string
  message: string | null
}

export type FeedComments = ReturnType<typeof createComments>

export function createComments(
  { client, cards, view, dispatch, takeCard, showError }: FeedCore,
  { refresh }: FeedLists,
) {
  /** By card. */
  const state = createStore(() => ({
    workStarts: {} as Record<string, WorkStart>,
    hostErrors: {} as Record<string, string>,
  }))
  const inOrder = createKeyedQueue()
  const takeOrRefresh = async (card: FeedCard | null) => (card ? takeCard(card) : refresh())

  /** Answers the error, if any. */
  async function post(words: string): Promise<string | null> {
    const result = await client.say(words)
    if (!result.ok) return `Not posted. ${failureLine(result.error)}`
    const { card } = result.data
    if (card) {
      dispatch({ type: 'posted', card })
      void discuss(card.id)
    }
    view.setState({ reveal: { id: null } })
    void refresh()
    return null
  }

  async function react({ id }: FeedCard, emoji: string): Promise<void> {
    const result = await inOrder(id, () => client.react(id, emoji))
    if (result.ok) await takeOrRefresh(result.data.card)
    else showError(id, failureLine(result.error))
  }

  /** Answers whether it was saved. The feed's reply is shown under the card. */
  async function comment({ id }: FeedCard, words: string): Promise<boolean> {
    const result = await client.reply(id, words)
    const text = result.ok ? result.data.note : failureLine(result.error)
    dispatch({ type: 'noticeChanged', id, notice: text ? { text, refused: !result.ok } : null })
    if (!result.ok) return false
    await takeOrRefresh(result.data.card)
    void discuss(id)
    return true
  }

  async function readReplies(id: string): Promise<void> {
    const result = await client.replies(id)
    const card = cards.getState().byId[id]
    if (!result.ok || !card) return
    const replies = joinReplies(result.data.replies, card.replies)
    if (replies.length > card.replies.length)
      takeCard({ ...card, replies, replyCount: Math.max(card.replyCount, replies.length) })
  }

  /** Lets the source's host, if there is one, call in members. */
  async function discuss(id: string, retry = false): Promise<void> {
    if (!view.getState().abilities.discuss) return
    const tell = (error: string | null) =>
      state.setState(({ hostErrors }) => ({ hostErrors: put(hostErrors, id, error) }))
    tell(null)
    const result = await client.discuss(id, retry)
    if (result.ok) takeCard(result.data.card)
    else if (!result.error.unavailable) tell(failureLine(result.error))
  }

  /** One start at a time on a card, wherever it is pressed. */
  async function startWork({ id }: FeedCard, replyId: string, retry = false): Promise<void> {
    if (state.getState().workStarts[id]?.message === null) return
    const tell = (start: WorkStart | null) =>
      state.setState(({ workStarts }) => ({ workStarts: put(workStarts, id, start) }))
    tell({ replyId, message: null })
    const result = await client.work(id, replyId, retry)
    if (!result.ok) return tell({ replyId, message: failureLine(result.error) })
    takeCard(result.data.card)
    await refresh()
    tell(null)
  }

  return { state, post, react, comment, readReplies, discuss, startWork }
}
