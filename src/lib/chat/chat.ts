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
  const turns = createTurnTracker(needs)
  const transport = createChatTransport({
    ...needs,
    sendFailures,
    // After a quit a lane can only tell of the process that we have ended. The window keeps the reply as far as it
    // came, and shows it as cut off at its next start.
    push(page, event) {
      if (!turns.wasCutOff(event.requestId)) needs.push(page, event)
    },
  })
  return {
    ...transport,
    ...turns,
    clearRendererSendFailure: sendFailures.clearRendererSendFailure,
    replyTo: createTurnReplies({ ...transport, ...turns }),
  }
}
