import type { StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import type { Refusal } from '../../../lib/base/answers'
import { plainErrorText } from '../../ui/plainErrorText'
import type { InboxState } from './inboxState'

export type InboxBridge = Pick<
  Bridge,
  | 'getGmailAccounts'
  | 'getInboxSnapshot'
  | 'getInboxMessage'
  | 'inboxAction'
  | 'inboxSend'
  | 'googleAccounts'
  | 'startIntegration'
>

/** What the parts of the inbox share. */
export interface InboxContext {
  bridge: InboxBridge
  state: StoreApi<InboxState>
  scope: { projectId: string; businessId: string }
  /** Names the person and the project, for what is left to their next inbox. */
  place: string
  /** Whether its screen is shown, so that the person would see a failure. */
  isOpen(): boolean
  /** For work in the active account. Its `set` does nothing once the person has chosen another. */
  inMailbox(): {
    request: InboxContext['scope'] & { accountId: string }
    isCurrent(): boolean
    set(change: Partial<InboxState> | ((state: InboxState) => Partial<InboxState>)): void
  }
}

/** For `.catch`: a request that failed reads like one that was refused. */
export const asRefusal =
  (otherwise: string) =>
  (failure: unknown): Refusal => ({ ok: false, error: plainErrorText(failure, otherwise) })
