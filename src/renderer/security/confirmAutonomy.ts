import type { Bridge } from '../../../bridge/page'
import { createKeyedQueue } from '../../lib/base/async/keyedQueue'
import type { AutonomyPolicyConfirmation, AutonomyPolicyScope, WorkerAsked } from '../../types'

/** A page can have only one open question; a second would be refused. */
const inTurn = createKeyedQueue()

/** Has the main process ask "Allow once". The answer serves one request, at once. Rejects when the person says no. */
export const confirmAutonomy = (
  bridge: Pick<Bridge, 'createActionIntentTicket'>,
  scope: AutonomyPolicyScope,
  asked: WorkerAsked = {},
): Promise<AutonomyPolicyConfirmation> =>
  inTurn('', async () => {
    const {
      ticket,
      issuedAt = Date.now(),
      error,
    } = await bridge.createActionIntentTicket({ kind: 'autonomy-policy', scope, ...asked })
    if (!ticket) throw new Error(error || 'That was not allowed.')
    return { confirmed: true, source: 'renderer-autonomy-policy', scope, issuedAt, ticket }
  })
