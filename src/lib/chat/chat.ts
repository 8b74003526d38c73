import { createSendFailures } from '../application/requests/sendFailures'
import type { ChatTransportNeeds } from './chatTransport'
import { createChatTransport } from './chatTransport'
import { createTurnReplies } from './turnReply'
import { createTurnTracker, type TurnTrackerNeeds } from './turnTracker'

export type ChatNeeds = Omit<ChatTransportNeeds, 'sendFailures'> & TurnTrackerNeeds

export type Chat = ReturnType<typeof createChat>

/** The road of chat turns between the engine lanes and the windows. There is one of it. */
export function createChat(needs: ChatNeeds) {
  const sendFailures = createSendFailures(needs)
  const transport = createChatTransport({ ...needs, sendFailures })
  const turns = createTurnTracker(needs)
  return {
    ...transport,
    ...turns,
    clearRendererSendFailure: sendFailures.clearRendererSendFailure,
    replyTo: createTurnReplies({ ...transport, ...turns }),
  }
}
