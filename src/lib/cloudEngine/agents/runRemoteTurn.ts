import { BackendError } from '../../backend/backendError'
import { messageOf } from '../../base/errors'
import { recordOf, textOf } from '../../base/json/fields'
import type { TurnEnd } from '../../chat/turnOutcome'
import type { TurnReply } from '../../chat/turnReply'
import type { TurnFacts } from '../../chat/turnTracker'
import type { CloudEngineNeeds } from '../cloudEngine'

/** The frame of a turn that is nothing but requests to the backend: it ends once, as answered, failed or stopped. */
export async function runRemoteTurn(
  { chat, requests }: Pick<CloudEngineNeeds, 'chat' | 'requests'>,
  reply: TurnReply,
  facts: TurnFacts,
  answer: (throwIfStopped: () => void) => Promise<TurnEnd>,
): Promise<void> {
  const { requestId } = reply
  const isStopped = () => requests.abortedRequests.has(requestId)
  function throwIfStopped(): void {
    if (isStopped()) throw new Error('The turn was stopped.')
  }

  chat.markTurnStart(requestId, facts)
  try {
    reply.end(await answer(throwIfStopped))
  } catch (error) {
    if (isStopped()) reply.stopped()
    else if (!chat.wasCutOff(requestId)) reply.fail(reasonOf(error), statusOf(error))
  } finally {
    requests.clearActiveRequest(requestId)
    requests.abortedRequests.delete(requestId)
  }
}

/** The backend words its refusals for people; the system doesn't. */
const reasonOf = (error: unknown) =>
  ['connect', 'getaddrinfo'].includes(textOf(recordOf(error).syscall))
    ? 'Could not reach Nuvro. Check your connection and try again.'
    : messageOf(error)

const statusOf = (error: unknown) => (error instanceof BackendError ? { statusCode: error.statusCode } : {})
