/**
 * The conversations on cards. They live here and not in their panels, so that an answer goes on while its card is
 * scrolled away or its panel is closed.
 */
import { createStore } from 'zustand/vanilla'
import {
  type AskableMember,
  type ConversationRow,
  hasOwnTalk,
  joinReplies,
  PERSON,
} from '../../../lib/feed/view/conversation'
import type { FeedTalkEvent } from '../../../lib/feed/view/read/events'
import type { FeedCard, FeedMessage, FeedNote, FeedTalkChoice } from '../../../lib/feed/view/records'
import { plainTeamWords } from '../../../lib/feed/view/words/plainWords'
import { failureLine } from '../../../lib/feed/view/words/statusLines'
import type { FeedComments } from './comments'
import type { FeedCore } from './core'
import type { FeedLists } from './lists'

export interface Talk {
  messages: FeedMessage[]
  /** Why the messages, or the last action, failed. */
  error: string | null
  unsaved: (ConversationRow & Saying)[]
  live: LiveAnswer | null
  /** Offered by the answer that has just come. */
  choices: FeedTalkChoice[]
  /** By the key of the row that taught it. */
  learned: Record<string, FeedNote>
}

export interface LiveAnswer {
  name: string
  state: 'waiting' | 'answering' | 'refused'
  /** The text so far, or the refusal. */
  text: string
  retry?: () => void
}

interface Saying {
  /** The row's, which a retry keeps: the message may have arrived without an answer. */
  key?: string
  text: string
  member?: AskableMember
  choose?: string
}

export const NO_TALK: Talk = { messages: [], error: null, unsaved: [], live: null, choices: [], learned: {} }

export const isAnswering = ({ live }: Talk): boolean => live !== null && live.state !== 'refused'

export function createTalks(
  { client, cards, view, takeCard }: FeedCore,
  { refresh }: FeedLists,
  comments: FeedComments,
) {
  const state = createStore<Record<string, Talk>>(() => ({}))
  const cancels = new Map<string, () => void>()
  const talkOf = (id: string) => state.getState()[id] ?? NO_TALK
  const change = (id: string, fields: Partial<Talk>) => state.setState({ [id]: { ...talkOf(id), ...fields } })

  function addMessage(id: string, message: FeedMessage | null): void {
    if (message)
      change(id, { messages: [...talkOf(id).messages.filter(known => known.id !== message.id), message] })
  }

  function changeLive(id: string, fields: (live: LiveAnswer) => Partial<LiveAnswer>): void {
    const { live } = talkOf(id)
    if (live) change(id, { live: { ...live, ...fields(live) } })
  }

  const addWords = (id: string, words: string) =>
    changeLive(id, ({ text }) => ({ state: 'answering', text: text + words }))

  /** If false, the words are a comment for anyone. */
  const goesToAuthor = (card: FeedCard) =>
    hasOwnTalk(card) || card.needsDecision || !card.social || view.getState().setup.waiting === card.id

  async function loadMessages(id: string): Promise<void> {
    const result = await client.messages(id)
    if (!result.ok) return change(id, { error: result.error.unavailable ? null : failureLine(result.error) })
    // A running stream has newer words.
    if (!isAnswering(talkOf(id))) change(id, { messages: result.data, error: null })
  }

  async function send(card: FeedCard, saying: Saying): Promise<void> {
    const { id } = card
    if (isAnswering(talkOf(id))) return
    const row = { key: `u:${crypto.randomUUID()}`, ...saying, who: PERSON, at: '', state: 'sending' as const }
    change(id, { unsaved: [...talkOf(id).unsaved, row], live: null, choices: [] })
    /** Only the first call counts: saved words stay saved, however the answer ends. */
    const settle = (isSaved: boolean) =>
      change(id, {
        unsaved: talkOf(id).unsaved.flatMap(other =>
          other !== row ? other : isSaved ? [] : { ...row, state: 'failed' as const },
        ),
      })
    if (saying.member) await ask(card, saying.member, row, settle)
    else if (goesToAuthor(card)) await talk(card, row, settle)
    else settle(await comments.comment(card, saying.text))
  }

  async function talk(
    { id, author }: FeedCard,
    { key, text, choose }: ConversationRow & Saying,
    settle: (isSaved: boolean) => void,
  ) {
    change(id, {
      live: { name: author.type === 'agent' ? author.name : 'Team', state: 'answering', text: '' },
    })
    let said = ''
    function refuse(text: string): void {
      settle(false)
      changeLive(id, () => ({ state: 'refused', text }))
    }
    function hear(event: FeedTalkEvent): void {
      switch (event.kind) {
        case 'chunk':
          addWords(id, event.text)
          break
        case 'saved':
          said = `m:${event.message.id}`
          addMessage(id, event.message)
          settle(true)
          break
        case 'reply':
          addMessage(id, event.message)
          change(id, { live: null })
          break
        case 'revision':
          takeCard(event.card)
          break
        case 'choices':
          change(id, { choices: event.choices })
          break
        case 'learned':
          change(id, { learned: { ...talkOf(id).learned, [said]: event.learned } })
          break
        case 'error':
          if (!talkOf(id).live) change(id, { error: failureLine(event) })
          refuse(failureLine(event))
          break
        case 'done':
          addMessage(id, event.message)
          takeCard(event.card)
          settle(true)
          if (event.skipped) refuse(plainTeamWords(event.skipped))
          else change(id, { live: null })
          void refresh()
      }
    }
    const result = await client.talk(id, { key, text, choose }, hear)
    if (!result.ok) return refuse(failureLine(result.error))
    const { streaming, sent, cancel } = result.data
    cancels.set(id, cancel)
    if (streaming) return
    addMessage(id, sent?.message ?? null)
    hear({
      kind: 'done',
      message: sent?.reply ?? null,
      card: sent?.card ?? null,
      replyPending: false,
      skipped: null,
    })
  }

  /** Without `row` the member answers what is already on the card. */
  async function ask(
    card: FeedCard,
    member: AskableMember,
    row?: ConversationRow,
    settle = (_isSaved: boolean) => {},
  ) {
    const { id } = card
    let unsaved = row
    change(id, { live: { name: member.name, state: 'answering', text: '' } })
    function refuse(error: Parameters<typeof failureLine>[0]): void {
      settle(false)
      const again = () => void (unsaved ? retry(card, unsaved.key) : ask(card, member))
      const isFinal = error.unavailable || error.code === 'holds_key'
      changeLive(id, () => ({
        state: 'refused',
        text: failureLine(error),
        retry: isFinal ? undefined : again,
      }))
    }
    const result = await client.ask(id, member.slug, row?.text ?? '', event => {
      if (event.kind === 'chunk') addWords(id, event.text)
      else if (event.kind === 'waiting') changeLive(id, () => ({ state: 'waiting' }))
      else if (event.kind === 'error') refuse({ message: event.message, code: event.code ?? undefined })
      else if (event.kind === 'saved') {
        unsaved = undefined
        const known = cards.getState().byId[id] ?? card
        const replies = joinReplies(known.replies, [event.reply])
        takeCard({ ...known, replies, replyCount: known.replyCount + replies.length - known.replies.length })
        settle(true)
      } else {
        takeCard(event.card)
        settle(true)
        change(id, { live: null })
        void refresh()
      }
    })
    if (result.ok) cancels.set(id, result.data.cancel)
    else refuse(result.error)
  }

  /** Sends again what wasn't saved. */
  async function retry(card: FeedCard, key: string): Promise<void> {
    const talk = talkOf(card.id)
    const row = talk.unsaved.find(row => row.key === key)
    if (!row || isAnswering(talk)) return
    change(card.id, { unsaved: talk.unsaved.filter(other => other !== row) })
    await send(card, row)
  }

  function stop(id: string): void {
    cancels.get(id)?.()
    change(id, { live: null, unsaved: talkOf(id).unsaved.map(row => ({ ...row, state: 'failed' })) })
    void refresh()
  }

  async function forget(id: string, noteId: string): Promise<void> {
    const result = await client.forgetNote(noteId)
    if (!result.ok) return change(id, { error: failureLine(result.error) })
    change(id, {
      learned: Object.fromEntries(
        Object.entries(talkOf(id).learned).filter(([, note]) => note.id !== noteId),
      ),
    })
  }

  return {
    state,
    goesToAuthor,
    loadMessages,
    send,
    ask,
    retry,
    stop,
    forget,
  }
}
