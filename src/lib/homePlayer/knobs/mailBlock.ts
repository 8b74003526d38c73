/** The mail as the model reads it. A small model can't count or rank, so such facts are written as sentences. */
import type { HomeMailFacts, MailSender, MailSummary } from '../mail/mailFacts'
import { SENDERS_LISTED } from './limits'

const SENDERS_WITH_SUBJECT = 5

export function mailBlock(mail: HomeMailFacts): string[] {
  const { total, unreadNewest, messages } = mail
  const orNone = (email: MailSummary | null) => (email ? mailLine(email) : 'none')
  const unread = unreadNewest.map((email, index) => `(${index + 1}) ${mailLine(email)}`)
  return [
    `Mail saved on this Mac, last synced ${mail.updatedAt}. These facts are already worked out; use them as written:`,
    `- Newest email (the latest, the last one anyone sent): ${mailLine(mail.newest)}. Any question about an email by its place (newest, latest, last, top, most recent), however short, is about this one.`,
    `- Newest unread email: ${orNone(mail.newestUnread)}.`,
    `- Emails from today (${mail.today}): ${todayLine(mail)}`,
    `- Saved here: ${total} emails.`,
    `- Unread: ${mail.unreadCount} among the ${total} emails saved on this Mac (counted from all of them, not just the list below).`,
    `- Oldest unread email: ${orNone(mail.oldestUnread)}.`,
    ...(unread.length > 0
      ? [`- The ${unread.length} newest unread emails, newest first: ${unread.join('; ')}.`]
      : []),
    '',
    'Senders, most emails first. Use these counts for "how many from X" and "who emails most"; never count the list yourself:',
    ...sendersLines(mail.senders),
    '',
    `The ${messages.length} newest emails, newest first. Number 1 is the newest. For "the most recent email about X", take the first one in this list that matches X. A question that names something to look for, however short, asks for the first email here whose subject or snippet mentions it; say there is none only after checking every line:`,
    ...messages.map(({ when, from, subject, unread, snippet }, index) =>
      [`${index + 1}. ${when}`, `From: ${from}`, `Subject: ${subject}`, unread && 'unread', snippet]
        .filter(Boolean)
        .join(' | '),
    ),
  ]
}

const mailLine = ({ from, subject, when }: MailSummary): string => `${from}, "${subject}", ${when}`

function todayLine({ syncedToday, syncedDay, syncedTime, todayCount, newestToday }: HomeMailFacts): string {
  if (syncedToday)
    return newestToday
      ? `${todayCount} as of the last sync at ${syncedTime}, the newest is ${mailLine(newestToday)}.`
      : `0. No new mail today as of the last sync at ${syncedTime}. Anything since then is not on this Mac yet.`
  const onlyWhenAsked = `Only when asked about today: say ${todayCount} first, then that.`
  return newestToday
    ? `${todayCount} here so far, the newest is ${mailLine(newestToday)}. Some mail folders on this Mac were last synced ${syncedDay}, so more of today's mail may not have reached this Mac yet. ${onlyWhenAsked}`
    : `0 here. Mail on this Mac was last synced ${syncedDay}, so today's mail has not reached this Mac yet. ${onlyWhenAsked}`
}

function sendersLines(senders: MailSender[]): string[] {
  const listed = senders
    .filter(({ count }) => count > 1)
    .slice(0, SENDERS_LISTED)
    .map(({ name, count, unread, newest }, index) => {
      const latest =
        index < SENDERS_WITH_SUBJECT ? `; newest from them: "${newest.subject}", ${newest.when}` : ''
      return `- ${name}: ${count} emails${unread > 0 ? `, ${unread} unread` : ''}${latest}`
    })
  const rest = senders.slice(listed.length).map(({ count }) => count)
  return rest.length > 0 ? [...listed, `- ${otherSenders(rest)}.`] : listed
}

/** `counts` is in descending order. */
function otherSenders(counts: number[]): string {
  const [most] = counts
  if (most === 1)
    return counts.length === 1
      ? 'One other sender: 1 email'
      : `The other ${counts.length} senders: 1 email each`
  const together = counts.reduce((all, count) => all + count)
  return `${counts.length} more senders not listed, ${together} emails between them, at most ${most} from any one`
}
