import type { MainBridge } from '../../../bridge/main'
import type { ActionTicketResult } from '../../lib/security/actionTickets'
import type { PageMessage } from '../../lib/security/pages'
import type { Neighbours } from './neighbours'

export interface ActionTicketsNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  /** Asks the person, outside any page. */
  requestTicket: (from: PageMessage, wanted: unknown) => Promise<ActionTicketResult>
  noteFrontApp: Neighbours['voice']['noteFrontApp']
}

/** Where a page gets the ticket that a privileged request has to carry. */
export function actionTicketsFeature({
  bridge,
  isTrustedSender,
  requestTicket,
  noteFrontApp,
}: ActionTicketsNeeds): void {
  bridge.handle('createActionIntentTicket', async (wanted, from) => {
    if (!isTrustedSender(from)) return { ok: false, error: 'untrusted sender' }
    // Every other kind is a spoken action's.
    if (wanted?.kind !== 'autonomy-policy') await noteFrontApp()
    return requestTicket(from, wanted)
  })
}
