/** One live card for each listening session, in the chat that was open when it began. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../bridge/page'
import { ambientCardChanged, buildAmbientCard } from '../../lib/ambient/card'
import {
  ambientCardWriteDue,
  newAmbientAnswers,
  upsertAmbientCardMessage,
} from '../../lib/ambient/cardMessages'
import { isRecord } from '../../lib/base/json/json'
import type { AmbientCard, NightModeStatus } from '../../types'
import type { Chats } from '../chat/model'
import { perWindow } from '../frame/workbench/perWindow'

interface Binding {
  projectId: string
  threadId: string
  cardMessageId?: string
  lastWriteMs?: number
}

export interface AmbientSessionNeeds {
  bridge: Pick<Bridge, 'upsertThreadMessage'>
  chats: Pick<Chats, 'state'>
  openChat: () => Pick<Binding, 'projectId' | 'threadId'>
  now?: () => number
}

export const ambientSessionOf = perWindow(({ bridge, chats, navigation }) =>
  createAmbientSession({ bridge, chats, openChat: () => navigation.state.getState().place }),
)

export function createAmbientSession({ bridge, chats, openChat, now = Date.now }: AmbientSessionNeeds) {
  const state = createStore<{ lastStatus?: NightModeStatus; card?: AmbientCard }>(() => ({}))
  const seen: { fastAt?: string; deepAt?: string } = {}
  let binding: Binding | undefined
  const messagesOf = (threadId: string) => chats.state.getState().messagesByThread[threadId]

  /** A chat that was emptied has lost the card with all else, and has no claim on it. */
  function boundChat(): Binding | undefined {
    if (binding && messagesOf(binding.threadId)?.some(({ id }) => id === binding?.cardMessageId))
      return binding
    const { projectId, threadId } = openChat()
    return messagesOf(threadId) && { projectId, threadId }
  }

  function syncAmbientCard(status: NightModeStatus): void {
    if (!isRecord(status)) return
    state.setState({ lastStatus: status })
    const isLive = status.state === 'listening' || status.state === 'starting'
    let previous = state.getState().card
    if (!isLive && !previous) return
    const isAnother = status.startedAt && previous?.startedAt && status.startedAt !== previous.startedAt
    if (isLive && (previous?.reviewOnly || isAnother)) [binding, previous] = [undefined, undefined]
    // A session that is starting has no time yet, and must not bring the last one's card back to life.
    else if (isLive && !status.startedAt && previous?.status === 'ended') return

    const card = buildAmbientCard(status, previous, now())
    state.setState({ card })
    binding = boundChat()
    if (!binding) return
    const { projectId, threadId, cardMessageId } = binding
    const answers = newAmbientAnswers(status, seen)
    for (const { lane, at } of answers) seen[`${lane}At`] = at
    const { messages, cardMessage, appended, cardIndex } = upsertAmbientCardMessage(
      messagesOf(threadId) ?? [],
      {
        card,
        cardMessageId,
        newCardMessageId: `m_ambient_${crypto.randomUUID()}`,
        answers,
        answerIds: answers.map(() => `m_ambient_answer_${crypto.randomUUID()}`),
        nowMs: now(),
      },
    )
    binding.cardMessageId = cardMessage.id
    if (appended.length === 0 && cardIndex >= 0 && !ambientCardChanged(previous, card)) return
    chats.state.setState(({ messagesByThread }) => ({
      messagesByThread: { ...messagesByThread, [threadId]: messages },
    }))

    if (
      appended.length === 0 &&
      previous?.status === card.status &&
      !ambientCardWriteDue(binding.lastWriteMs, now())
    )
      return
    binding.lastWriteMs = now()
    // The window shows them either way.
    for (const message of [cardMessage, ...appended])
      bridge.upsertThreadMessage(projectId, threadId, message).catch(() => {})
  }

  return { state, syncAmbientCard }
}
