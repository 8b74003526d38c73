import { createSendFailures } from '../requests/sendFailures'
import type { ChatTransportNeeds } from './chatTransport'
import { createChatTransport } from './chatTransport'
import { createTurnBook, type TurnBookNeeds } from './turnBook'
import { createTurnReplies } from './turnReply'

export type ChatNeeds = Omit<ChatTransportNeeds, 'sendFailures'> & TurnBookNeeds

export type Chat = ReturnType<typeof createChat>

/** The road of chat turns between the engine lanes and the windows. There is one of it. */
export function createChat(needs: ChatNeeds) {
  const sendFailures = createSendFailures(needs)
  const transport = createChatTransport({ ...needs, sendFailures })
  const turns = createTurnBook(needs)
  return {
    ...transport,
    ...turns,
    clearRendererSendFailure: sendFailures.clearRendererSendFailure,
    replyTo: createTurnReplies({ ...transport, ...turns }),
  }
}
