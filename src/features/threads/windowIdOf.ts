import type { PageMessage } from '../../lib/security/pages'

/** The id under which the sending window holds its chats. Refuses a page that has lost its trust. */
export function createWindowIdOf(isTrustedSender: (message: PageMessage) => boolean) {
  return function windowIdOf(message: PageMessage): number {
    if (!isTrustedSender(message)) throw new Error('Untrusted window.')
    return message.sender.id
  }
}
