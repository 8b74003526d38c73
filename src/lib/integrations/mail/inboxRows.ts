/** The views of a mailbox, and its rows for windows. */
import type { InboxMessage, InboxView } from '../../../types'
import { listOf, recordOf } from '../../base/json/fields'
import { lineStart } from '../../base/text/plainText'

export const INBOX_VIEW_QUERIES: Record<InboxView, string> = {
  inbox: 'in:inbox',
  primary: 'in:inbox category:primary',
  unread: 'in:inbox is:unread',
  important: 'in:inbox is:important',
  starred: 'is:starred',
  social: 'in:inbox category:social',
  promotions: 'in:inbox category:promotions',
  updates: 'in:inbox category:updates',
}

/** The only views that can be archived as a whole. */
export const INBOX_NOISE_VIEWS: InboxView[] = ['promotions', 'updates', 'social']

export const MOST_ROWS = 50

export const inboxViewOf = (name: unknown): InboxView =>
  Object.hasOwn(INBOX_VIEW_QUERIES, String(name)) ? (name as InboxView) : 'inbox'

export function normalizeInboxMessages(rows: unknown, max = 25): InboxMessage[] {
  return listOf(rows)
    .slice(0, max)
    .map(recordOf)
    .map(row => {
      const from = asText(row.from)
      const sender = senderOf(from)
      return {
        id: asText(row.id),
        threadId: asText(row.thread_id || row.threadId),
        subject: asText(row.subject, 240) || '(no subject)',
        from: asText(from, 200),
        fromName: asText(sender.name || sender.address || 'Unknown', 120),
        // Longer than any valid address, as a cut one could look like another.
        fromEmail: asText(sender.address, 320),
        to: asText(row.to, 200),
        date: asText(row.date),
        snippet: lineStart(asText(row.snippet), 300),
      }
    })
    .filter(({ id }) => id)
}

export const asText = (value: unknown, longest?: number): string => String(value ?? '').slice(0, longest)

/** Splits `"Name" <address>`. The sender writes this text, and may put another address into the name. */
function senderOf(from: string): { name: string; address: string } {
  const said = outsideOfQuotes(from).trim() || from.trim()
  const [bracketed] = /<[^<>]*(?=>$)/.exec(said) ?? []
  if (bracketed === undefined) return { name: unquoted(from), address: said }
  const before = from.slice(0, Math.max(0, from.lastIndexOf(bracketed)))
  return { name: unquoted(before).trim(), address: bracketed.slice(1).trim() }
}

/** The text outside double quotes and comments, which are in round brackets. */
function outsideOfQuotes(text: string): string {
  let [outside, isQuoted, depth] = ['', false, 0]
  for (const [part] of text.matchAll(/\\.|./gs)) {
    if (part === '"' && depth === 0) isQuoted = !isQuoted
    else if (part === '(' && !isQuoted) depth++
    else if (part === ')' && !isQuoted && depth > 0) depth--
    else if (!isQuoted && depth === 0) outside += part
  }
  return isQuoted || depth > 0 ? '' : outside
}

const unquoted = (text: string) => text.trim().replace(/^"|"$/g, '')
