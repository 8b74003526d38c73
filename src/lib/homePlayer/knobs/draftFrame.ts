/** The text around a draft's body, and the model's instructions for writing the body. */
import type { ReplyableEmail } from '../mail/mailFacts'
import { DRAFT_SNIPPET_CHARS } from './limits'

const ROLE_ADDRESS =
  /^(no-?reply|do-?not-?reply|notifications?|notify|news|newsletter|info|support|help|hello|team|mail|mailer|updates?|billing|accounts?|receipts?|alerts?|marketing|sales|contact|service|admin|feedback|digest)\b/i
const ORG_WORDS =
  /\b(office|team|inc|llc|ltd|co|corp|company|clinic|group|support|notifications?|news|newsletter|updates?|billing|via|the|hq|labs?|app|bank|store|shop|services?|center|centre)\b/i
const NO_REPLY = /^(no-?reply|do-?not-?reply|mailer-daemon|bounces?)([+._-]|$)/i
const NAME_WORD = /^\p{Lu}[\p{L}.-]*$/u
const TITLE = /^(mr|mrs|ms|dr|prof)$/i

type Sender = Pick<ReplyableEmail, 'name' | 'address'>

export const isNoReply = (email: Sender): boolean => NO_REPLY.test(localPart(email))

export const firstWord = (name: string): string => name.trim().split(/\s+/)[0]!

/** Empty unless the sender looks like a person. */
export function draftFirstName(email: Sender): string {
  const name = email.name.replace(/["']/g, '').trim()
  const words = name.split(/\s+/)
  const first = firstWord(name).replace(/\.$/, '')
  const isPerson =
    !ROLE_ADDRESS.test(localPart(email)) &&
    !ORG_WORDS.test(name) &&
    words.length <= 3 &&
    words.every(word => NAME_WORD.test(word)) &&
    (words.length > 1 || localPart(email).toLowerCase().includes(first.toLowerCase()))
  return isPerson && first.length >= 2 && !TITLE.test(first) ? first : ''
}

export function draftFrame(email: ReplyableEmail, owner: string) {
  const toFirst = draftFirstName(email)
  const subject = email.subject.trim()
  return {
    to: email.name || email.address || email.from,
    toFirst,
    greeting: toFirst ? `Hi ${toFirst},` : 'Hi,',
    signoff: firstWord(owner) && `Best,\n${firstWord(owner)}`,
    subject: /^re:/i.test(subject) ? subject : `Re: ${subject}`,
  }
}

export interface Brief {
  email: ReplyableEmail
  instruction: string
  request: string
  to: string
  /** The person's own phrase. */
  mustSay: string
}

export const draftBrief = ({
  email: { subject, snippet },
  instruction,
  request,
  to,
  mustSay,
}: Brief): string =>
  [
    `Now the body of my reply to ${to || 'them'}. Their email, "${subject}"${snippet && `: ${snippet.slice(0, DRAFT_SNIPPET_CHARS)}`}`,
    `My request: "${request.trim()}". In short: ${instruction}.${mustSay && ` It must say "${mustSay}" in those words.`}`,
    'Write 1 to 4 short sentences as me that do exactly what I asked, using my words for it. Only facts from my request or their email, nothing from other emails, and no dates or numbers that are not in them. Body only: no greeting, no sign-off.',
  ].join('\n')

const localPart = ({ address }: Sender): string => address.split('@')[0]!
