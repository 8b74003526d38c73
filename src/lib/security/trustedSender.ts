/** Answers that only the application's own page gets. */
import { refuse } from '../base/answers'
import type { PageMessage } from './pages'

export type IsTrustedSender = (message: PageMessage) => boolean

/** Wraps a handler. Other pages get the empty fields with a refusal. */
export const trustedOnly =
  (isTrustedSender: IsTrustedSender) =>
  <Payload, Answer, Empty extends object = object>(
    work: (payload: Payload, message: PageMessage) => Answer,
    empty = {} as Empty,
  ) =>
  (payload: Payload, message: PageMessage) =>
    isTrustedSender(message)
      ? work(payload ?? ({} as Payload), message)
      : { ...refuse('untrusted sender'), ...empty }

/** The id under which the sending window holds its chats. Refuses a page that has lost its trust. */
export function createWindowIdOf(isTrustedSender: IsTrustedSender) {
  return function windowIdOf(message: PageMessage): number {
    if (!isTrustedSender(message)) throw new Error('Untrusted window.')
    return message.sender.id
  }
}
