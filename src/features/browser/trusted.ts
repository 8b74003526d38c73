import { refuse } from '../../lib/base/answers'
import type { PageMessage } from '../../lib/security/pages'

export type IsTrustedSender = (message: PageMessage) => boolean

/** Wraps a handler so that only the application's own page gets its answer. Others get the empty fields with a refusal. */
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
