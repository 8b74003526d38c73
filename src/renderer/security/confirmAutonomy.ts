import type { Bridge } from '../../../bridge/page'
import { createKeyedQueue } from '../../lib/base/async/keyedQueue'
import type { AutonomyPolicyConfirmation, AutonomyPolicyScope, WorkerAsked } from '../../types'

/** A page can have only one open question; a second would be refused. */
const oneQuestion = createKeyedQueue<object>()

/** Has the main process ask "Allow once". The answer serves one request, at once. Rejects when the person says no. */
export async function confirmAutonomy(
  bridge: Pick<Bridge, 'createActionIntentTicket'>,
  scope: AutonomyPolicyScope,
  asked: WorkerAsked = {},
): Promise<AutonomyPolicyConfirmation> {
  const {
    ticket,
    issuedAt = Date.now(),
    error,
  } = await oneQuestion(bridge, () =>
    bridge.createActionIntentTicket({ kind: 'autonomy-policy', scope, ...asked }),
  )
  if (!ticket) throw new Error(error || 'That was not allowed.')
  return { confirmed: true, source: 'renderer-autonomy-policy', scope, issuedAt, ticket }
}
