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
  const messagesOf = (threadId: string) => chats.state.getState().messagesByThread[threadId]

  /** A chat that was emptied has lost the card with all else, and has no claim on it. */
  function boundChat(): Binding | undefined {
    if (binding && messagesOf(binding.threadId)?.some(({ id }) => id === binding?.cardMessageId))
      return binding
    const { projectId, threadId } = openChat()
    return messagesOf(threadId) && { projectId, threadId }
  }

  function syncAmbientCard(status: NightModeStatus): void {
    const isLive = isAmbientLive(status)
    let previous = card
    if (!isLive && !previous) return
    const isAnother = status.startedAt && previous?.startedAt && status.startedAt !== previous.startedAt
    if (isLive && (previous?.reviewOnly || isAnother)) [binding, previous] = [undefined, undefined]
    // A session that is starting has no time yet, and must not bring the last one's card back to life.
    else if (isLive && !status.startedAt && previous?.status === 'ended') return

    card = buildAmbientCard(status, previous, now())
    binding = boundChat()
    // A session that is over doesn't follow the person into other chats.
    if (!binding || (!isLive && !binding.cardMessageId)) return
    const { threadId, cardMessageId } = binding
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
    show(threadId, messages)

    if (
      appended.length === 0 &&
      previous?.status === card.status &&
      !ambientCardWriteDue(binding.lastWriteMs, now())
    )
      return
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
    // The window shows them either way.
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
