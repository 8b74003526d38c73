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

/** Shared by the parts of the inbox. */
export interface InboxContext {
  bridge: InboxBridge
  state: StoreApi<InboxState>
  scope: { projectId: string; businessId: string }
  /** Identifies the person and the project, for what their next inbox must finish. */
  place: string
  /** Whether the screen is shown, so that the person would see a failure. */
  isOpen(): boolean
  /** What a request in the active account needs. `set` does nothing after a change of account. */
  inMailbox(): {
    request: InboxContext['scope'] & { accountId: string }
    isCurrent(): boolean
    set(change: Partial<InboxState> | ((state: InboxState) => Partial<InboxState>)): void
  }
}

/** For `.catch`: turns a failed request into a refused one. */
export const asRefusal =
  (otherwise: string) =>
  (failure: unknown): Refusal => ({ ok: false, error: plainErrorText(failure, otherwise) })
