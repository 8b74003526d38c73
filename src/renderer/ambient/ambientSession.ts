/** One live card for each listening session, in the chat that was open when it began. */
import type { Bridge } from '../../../bridge/page'
import { ambientCardChanged, buildAmbientCard, isAmbientLive } from '../../lib/ambient/card'
import {
  ambientCardWriteDue,
  applyAmbientJobUpdates,
  endAbandonedCards,
  newAmbientAnswers,
  upsertAmbientCardMessage,
} from '../../lib/ambient/cardMessages'
import { ambientContextForSend } from '../../lib/ambient/cardWords'
import type { AmbientCard, Message, NightModeStatus } from '../../types'
import type { Chats } from '../chat/model'

interface Chat {
  projectId: string
  threadId: string
}

interface Binding extends Chat {
  cardMessageId?: string
  lastWriteMs?: number
}

export interface AmbientSessionNeeds {
  bridge: Pick<Bridge, 'upsertThreadMessage'>
  chats: Pick<Chats, 'state'>
  openChat: () => Chat & { projectPath?: string }
  now?: () => number
}

export function createAmbientSession({ bridge, chats, openChat, now = Date.now }: AmbientSessionNeeds) {
  let card: AmbientCard | undefined
  const seen: { fastAt?: string; deepAt?: string } = {}
  let binding: Binding | undefined
  /** `startedAt` of the last session that this window started. */
  let ownStartedAt: string | null | undefined
  const messagesOf = (threadId: string) => chats.state.getState().messagesByThread[threadId]

  /**
   * An emptied chat has lost the card and doesn't get it back. Every window hears of the session, but only the one that
   * started it puts its card into a chat. The others find it there.
   */
  function boundChat(startedAt: string | null): Binding | undefined {
    if (binding && messagesOf(binding.threadId)?.some(({ id }) => id === binding?.cardMessageId))
      return binding
    const { projectId, threadId } = openChat()
    const messages = messagesOf(threadId)
    const isWelcome =
      ownStartedAt === startedAt || messages?.some(message => message.ambientCard?.startedAt === startedAt)
    return messages && isWelcome ? { projectId, threadId } : undefined
  }

  function syncAmbientCard(status: NightModeStatus, isStartedHere = false): void {
    const isLive = isAmbientLive(status)
    if (isLive && isStartedHere) ownStartedAt = status.startedAt
    let previous = card
    if (!isLive && !previous) return
    const isAnother = status.startedAt && previous?.startedAt && status.startedAt !== previous.startedAt
    if (isLive && (previous?.reviewOnly || isAnother)) [binding, previous] = [undefined, undefined]
    // A starting session has no time yet, which identifies its card.
    if (isLive && !status.startedAt) return

    card = buildAmbientCard(status, previous, now())
    binding = boundChat(card.startedAt)
    // An ended session doesn't follow the person into other chats.
    if (!binding || (!isLive && !binding.cardMessageId)) return
    const { threadId, cardMessageId } = binding
    const answers = newAmbientAnswers(status, seen)
    for (const { lane, at } of answers) seen[`${lane}At`] = at
    const { messages, cardMessage, appended, cardIndex } = upsertAmbientCardMessage(
      messagesOf(threadId) ?? [],
      {
        card,
        cardMessageId,
        // The ids come from the times, so that two windows with the same chat write the same messages.
        newCardMessageId: idOf('ambient', card.startedAt),
        answers,
        answerIds: answers.map(({ at }) => idOf('ambient_answer', at)),
        nowMs: now(),
      },
    )
    binding.cardMessageId = cardMessage.id
    if (appended.length === 0 && cardIndex >= 0 && !ambientCardChanged(previous, card)) return
    show(threadId, messages)

    // Writing marks the chat as one with news, so a mere line isn't written while the person is elsewhere.
    const isNews =
      appended.length > 0 ||
      cardIndex < 0 ||
      previous?.status !== card.status ||
      JSON.stringify(previous.jobs) !== JSON.stringify(card.jobs)
    const isDue = openChat().threadId === threadId && ambientCardWriteDue(binding.lastWriteMs, now())
    if (!isNews && !isDue) return
    binding.lastWriteMs = now()
    write(binding, [cardMessage, ...appended])
  }

  function updateEarlierCards(status: NightModeStatus): void {
    const chat = openChat()
    const ended = endAbandonedCards(messagesOf(chat.threadId) ?? [], status)
    const updated = applyAmbientJobUpdates(
      ended.messages,
      status.ambient?.jobUpdates ?? [],
      chat.projectPath ?? '',
    )
    const changed = [...ended.updatedMessages, ...updated.updatedMessages]
    if (changed.length === 0) return
    show(chat.threadId, updated.messages)
    write(chat, changed)
  }

  const show = (threadId: string, messages: Message[]) =>
    chats.state.setState(({ messagesByThread }) => ({
      messagesByThread: { ...messagesByThread, [threadId]: messages },
    }))

  function write({ projectId, threadId }: Chat, messages: Message[]): void {
    // The window shows them even if this fails.
    for (const message of messages) bridge.upsertThreadMessage(projectId, threadId, message).catch(() => {})
  }

  const contextFor = ({ projectId, threadId }: Chat): string =>
    ambientContextForSend({
      card,
      cardThreadId: binding?.cardMessageId && binding.threadId,
      cardProjectId: binding?.projectId,
      sendThreadId: threadId,
      sendProjectId: projectId,
      nowMs: now(),
    })

  return { syncAmbientCard, updateEarlierCards, contextFor }
}

const idOf = (kind: string, at: string | null) => `m_${kind}_${at?.replace(/\D/g, '')}`
