/** Finds the email that a reply is for. We number the candidates, and the model picks one in a short line. */
import type { HomeMailFacts, ReplyableEmail } from '../mail/mailFacts'
import { DRAFT_CANDIDATES } from './limits'
import { firstLine } from './modelText'

export const DRAFT_RULES = [
  'Drafts: only when my message ends with "(emails ...)", I want a reply drafted. Those are the numbers, in the email list, of the emails it could answer, best match first. Pick the one I mean; if none fits, pick from the whole list.',
  'Your first line is DRAFT and that number, then " | " and what the reply should do in a few words, as in "DRAFT 4 | decline politely". Write nothing else: the reply itself comes next, when I ask for it.',
  'In a reply use only names, dates, times and amounts from my request or that email. No placeholders or brackets, no subject line, no signed name.',
  'Any other message gets a plain answer.',
]

/** Words that tell what to do, not which email is meant. */
const DRAFT_STOPWORDS = new Set(
  `the and for you your with from this that are our can will just them they their him her his she reply replies respond
  draft write back email emails mail message note response say saying tell telling let know please quick short about
  thanks thank yes sure but not one last latest newest recent works work sounds good`.split(/\s+/),
)

const PLAN = /^\**\s*(?:draft\s*:?\s*)?(?:email\s*)?#?(\d+)\b[*\s]*(?:[|:\-–—]\s*(.*))?$/i

export interface DraftPlan {
  /** The email's place in the pool. */
  pick: number
  instruction: string
}

type Mail = Pick<HomeMailFacts, 'replyable'>

/** If several emails of a sender match equally well, only the newest counts. */
export function pickDraftCandidates(hint: string, mail: Mail): ReplyableEmail[] {
  const best = new Map<string, ReplyableEmail>()
  for (const { email, score } of scoreDraftEmails(hint, mail)) {
    const key = `${score} ${senderOf(email)}`
    if (score > 0 && !best.has(key)) best.set(key, email)
  }
  return [...best.values()].slice(0, DRAFT_CANDIDATES)
}

/** The picked email and those that the person may have meant instead. Empty when there is no doubt. */
export function draftOptions(hint: string, mail: Mail, picked: ReplyableEmail): ReplyableEmail[] {
  const isPicked = (email: ReplyableEmail) => email === picked || (email.id !== '' && email.id === picked.id)
  const scored = scoreDraftEmails(hint, mail)
  const least = Math.max(1, scored.find(({ email }) => isPicked(email))?.score ?? 0)
  const others = scored
    .filter(
      ({ email, score }) => !isPicked(email) && (score >= least || senderOf(email) === senderOf(picked)),
    )
    .map(({ email }) => email)
  return others.length > 0 ? [picked, ...others].slice(0, DRAFT_CANDIDATES) : []
}

/** Names these numbers so that "my newest email" is found even if its words match others. */
export function draftPlaces({ replyable }: Mail): string {
  const unread = replyable.find(email => email.unread)
  return `; newest is 1${unread ? `, newest unread is ${unread.n}` : ''}`
}

export const draftTurnText = (request: string, candidates: ReplyableEmail[], places: string): string =>
  `${request}\n(emails ${candidates.map(({ n }) => n).join(', ') || 'any'}${places})`

export function readDraftPlan(line: string, pool: ReplyableEmail[]): DraftPlan | null {
  const [, number, instruction = ''] = PLAN.exec(firstLine(line)) ?? []
  const pick = pool.findIndex(({ n }) => n === Number(number))
  return pick < 0
    ? null
    : { pick, instruction: instruction.replace(/^["'*\s]+|["'*.\s]+$/g, '').slice(0, 100) }
}

/** Best first; the newest of equals first. */
function scoreDraftEmails(request: string, { replyable }: Mail) {
  // The dot is the only special character that these words can contain.
  const words = draftWords(request).map(
    word => new RegExp(`(?<![a-z0-9])${word.replaceAll('.', '\\.')}(?![a-z0-9])`),
  )
  return replyable
    .map(email => {
      const sender = `${email.name} ${email.address.replace(/[@.]/g, ' ')}`
      const byWeight = [email.snippet, email.subject, sender].map(text => text.toLowerCase())
      const weightOf = (word: RegExp) => byWeight.findLastIndex(text => word.test(text)) + 1
      return { email, score: words.reduce((score, word) => score + weightOf(word), 0) }
    })
    .sort((one, other) => other.score - one.score)
}

function draftWords(request: string): string[] {
  const words = request
    .toLowerCase()
    .replace(/['’]s\b/g, '')
    .split(/[^a-z0-9@.]+/)
    .map(word => word.replace(/^\.+|\.+$/g, ''))
  return [...new Set(words)].filter(word => word.length >= 3 && !DRAFT_STOPWORDS.has(word))
}

const senderOf = ({ address, name }: ReplyableEmail): string => (address || name).toLowerCase()
