/** Why a page could not be loaded, as a number and a name that people know from the browser's own error page. */
import type { Protocol } from 'devtools-protocol'
import type { ProtocolSession } from './browser/protocolPipe'
import { evaluate } from './evaluate'

type Reason = Protocol.Network.ErrorReason

export type LoadFailure = readonly [code: number, description: string]

const FAILURES: Record<Reason, LoadFailure> = {
  Failed: [-2, 'ERR_FAILED'],
  Aborted: [-3, 'ERR_ABORTED'],
  TimedOut: [-7, 'ERR_TIMED_OUT'],
  AccessDenied: [-10, 'ERR_ACCESS_DENIED'],
  BlockedByClient: [-20, 'ERR_BLOCKED_BY_CLIENT'],
  BlockedByResponse: [-27, 'ERR_BLOCKED_BY_RESPONSE'],
  ConnectionClosed: [-100, 'ERR_CONNECTION_CLOSED'],
  ConnectionReset: [-101, 'ERR_CONNECTION_RESET'],
  ConnectionRefused: [-102, 'ERR_CONNECTION_REFUSED'],
  ConnectionAborted: [-103, 'ERR_CONNECTION_ABORTED'],
  ConnectionFailed: [-104, 'ERR_CONNECTION_FAILED'],
  NameNotResolved: [-105, 'ERR_NAME_NOT_RESOLVED'],
  InternetDisconnected: [-106, 'ERR_INTERNET_DISCONNECTED'],
  AddressUnreachable: [-109, 'ERR_ADDRESS_UNREACHABLE'],
}

export const loadFailure = (reason: Reason = 'Failed'): LoadFailure => FAILURES[reason]

/** The certificate errors in the order of their numbers in the browser, from -200 on. */
const CERTIFICATE_FAILURES = ['COMMON_NAME', 'DATE', 'AUTHORITY'].map(what => `ERR_CERT_${what}_INVALID`)

/**
 * Returns the certificate error that kept a page from loading, if any. The failed request doesn't tell it; only the
 * browser's own error page does.
 */
export async function certificateFailure(page: ProtocolSession): Promise<LoadFailure | undefined> {
  const named = evaluate(page, `document.querySelector('#error-code')?.textContent`)
  const name = String(await named.catch(() => '')).replace('net::', '')
  const index = CERTIFICATE_FAILURES.indexOf(name)
  return index < 0 ? undefined : [-200 - index, name]
}
