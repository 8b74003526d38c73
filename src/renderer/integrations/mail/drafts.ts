/** The person's drafts, and the mails made from them. */
import { hasText } from '../../../lib/base/json/fields'
import type { InboxMessage, InboxMessageDetail } from '../../../types'

/** The length to which the main process cuts a list of recipients. */
const LONGEST_LIST = 300
const ADDRESS = /[^\s<>,;"()]+@[^\s<>,;"()]+/g

export interface Sending {
  isSending?: boolean
  error?: string
}

export interface ReplyDraft extends Sending {
  body: string
  replyAll: boolean
}

export interface ComposeDraft extends Sending {
  to: string
  subject: string
  body: string
}

export const asOneLine = (text: string) => text.replace(/[\r\n]+/g, ' ')

export const canSendReply = ({ body, isSending }: ReplyDraft) => hasText(body) && !isSending

export const canSendComposed = ({ to, subject, body, isSending }: ComposeDraft) =>
  areAddresses(to) && hasText(subject) && hasText(body) && !isSending

export function addressReply(
  message: InboxMessage,
  { body, replyAll }: ReplyDraft,
  detail: InboxMessageDetail | undefined,
  ownAddress = '',
) {
  const reached = [ownAddress, message.fromEmail].map(address => address.toLowerCase())
  const others = replyAll ? [detail?.to, detail?.cc].flatMap(addressesIn) : []
  return {
    to: message.fromEmail,
    cc: [...new Set(others)].filter(address => !reached.includes(address.toLowerCase())).join(', '),
    subject: asOneLine(/^re:/i.test(message.subject) ? message.subject : `Re: ${message.subject}`),
    body,
    threadId: message.threadId,
    replyToMessageId: message.id,
  }
}

function addressesIn(list = ''): string[] {
  // The last address of a cut list may be incomplete, and so belong to somebody else.
  const whole = list.length < LONGEST_LIST ? list : list.slice(0, list.lastIndexOf(',') + 1)
  return whole.replace(/"[^"]*"/g, '').match(ADDRESS) ?? []
}

/** Some mail programs separate addresses with semicolons, which aren't valid in a mail. */
export const recipientsOf = (typed: string): string =>
  typed.trim().replace(/"[^"]*"|;/g, part => (part === ';' ? ',' : part))

function areAddresses(list: string): boolean {
  const recipients = recipientsOf(list)
    .replace(/"[^"]*"/g, '')
    .split(',')
    .filter(hasText)
  const isAddress = (text: string) =>
    /^[^\s@<>]+@[^\s@<>]+\.[^\s@<>]+$/.test(/<(.*)>$/.exec(text)?.[1] ?? text)
  return recipients.length > 0 && recipients.every(recipient => isAddress(recipient.trim()))
}
