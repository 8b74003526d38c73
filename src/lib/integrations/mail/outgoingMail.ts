import { hasText, textOf, trimmedTextOf } from '../../base/json/fields'
import { chosenAccount } from '../google/accountId'

export type OutgoingMail = Partial<
  Record<'to' | 'cc' | 'subject' | 'body' | 'threadId' | 'replyToMessageId' | 'accountId', unknown>
>

/** The only fields of a mail that the backend gets. Throws a sentence for the first invalid one. */
export function checkOutgoingMail(mail: OutgoingMail) {
  const [to, cc] = [trimmedTextOf(mail.to), trimmedTextOf(mail.cc)]
  const [subject, body] = [textOf(mail.subject), textOf(mail.body)]
  const account = chosenAccount(mail.accountId)
  const rules: [isSound: boolean, needed: string][] = [
    [isHeader(to, 2000), 'A valid recipient is required.'],
    [!cc || isHeader(cc, 2000), 'A valid Cc list is required.'],
    [isHeader(subject, 1000), 'A valid subject is required.'],
    [hasText(body) && body.length <= 100_000, 'A reply body of up to 100,000 characters is required.'],
    // With an invalid account, the backend would choose another sender.
    [isAbsent(mail.accountId) || account !== '', 'A valid Gmail account is required.'],
    [isIdOrAbsent(mail.threadId), 'A valid thread_id is required.'],
    [isIdOrAbsent(mail.replyToMessageId), 'A valid reply_to_message_id is required.'],
  ]
  for (const [isSound, needed] of rules) if (!isSound) throw new Error(needed)
  return {
    to,
    subject,
    body,
    cc: cc || undefined,
    account_id: account || undefined,
    thread_id: mail.threadId || undefined,
    reply_to_message_id: mail.replyToMessageId || undefined,
  }
}

/** A line break would start another header. */
const isHeader = (text: string, longest: number) =>
  hasText(text) && text.length <= longest && !/[\r\n]/.test(text)

const isAbsent = (value: unknown) => (value ?? '') === ''

const isIdOrAbsent = (value: unknown) => isAbsent(value) || /^[\w-]{1,200}$/.test(textOf(value))
