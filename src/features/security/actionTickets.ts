import type { MainBridge } from '../../../bridge/main'
import type { ActionTicketResult } from '../../lib/security/actionTickets'
import type { PageMessage } from '../../lib/security/pages'

export interface ActionTicketsNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  /** Asks the person, outside any page. */
  requestTicket: (from: PageMessage, wanted: unknown) => Promise<ActionTicketResult>
}

/** Where a page gets the ticket that a privileged request has to carry. */
export function actionTicketsFeature({ bridge, isTrustedSender, requestTicket }: ActionTicketsNeeds): void {
  bridge.handle('createActionIntentTicket', (wanted, from) =>
    isTrustedSender(from) ? requestTicket(from, wanted) : { ok: false, error: 'untrusted sender' },
  )
}
