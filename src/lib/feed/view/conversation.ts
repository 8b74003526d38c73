/** Who said what on a card, and who can be asked there. */
import { cutText } from '../../base/text/plainText'
import type { FeedAuthor, FeedCard, FeedMember, FeedMessage, FeedReply } from './records'

export interface ConversationRow {
  /** `m:` and a message's id, `r:` and a comment's, or `u:` for words that aren't saved. */
  key: string
  who: FeedAuthor
  text: string
  at: string
  kind?: FeedReply['kind']
  source?: string | null
  state?: 'sending' | 'failed'
}

export interface AskableMember {
  slug: string
  name: string
  role: string | null
}

export const PERSON: FeedAuthor = { id: 'you', name: 'You', type: 'user' }

export const nameOf = ({ type, name }: Pick<FeedAuthor, 'type' | 'name'>): string =>
  type === 'user' ? 'You' : name

/** The feed calls one member "Ada Byron", "ada-byron" and "agent:ada-byron". */
export const toMemberSlug = (name: string): string =>
  name
    .toLowerCase()
    .replace(/^agent:/, '')
    .replace(/[^\p{L}\d]+/gu, '-')
    .replace(/^-|-$/g, '')

export function conversationRows(
  messages: readonly FeedMessage[],
  comments: readonly FeedReply[],
  unsaved: readonly ConversationRow[] = [],
): ConversationRow[] {
  const said = messages.map(({ id, from, text, at }) => ({ key: `m:${id}`, who: from, text, at }))
  const commented = comments.map(({ id, author, text, at, kind, source }) => ({
    key: `r:${id}`,
    who: author,
    text,
    at,
    kind,
    source,
  }))
  const rows: ConversationRow[] = []
  while (said[0] && commented[0])
    rows.push((Date.parse(commented[0].at) < Date.parse(said[0].at) ? commented : said).shift()!)
  rows.push(...said, ...commented)
  const isSaved = ({ text }: ConversationRow) =>
    rows.some(row => row.who.type === 'user' && row.text.trim() === text.trim())
  return [...rows, ...unsaved.filter(row => row.state || !isSaved(row))]
}

/** In the `social` way anyone who is awake; otherwise only the author of a proposal or a question. */
export function askableMembers(
  card: FeedCard,
  members: readonly FeedMember[] | null,
  enabled: boolean,
  social = false,
): AskableMember[] {
  if (!enabled) return []
  const { author } = card
  const own = author.type === 'agent' ? memberBehind(author, members) : undefined
  if (social) {
    const awake = card.social ? (members ?? []).filter(({ on, name }) => on && toMemberSlug(name)) : []
    return awake
      .sort((a, b) => Number(b === own) - Number(a === own))
      .map(member => ({
        slug: toMemberSlug(member.name),
        name: member === own ? author.name : member.name,
        role: member.role,
      }))
  }
  const slug = toMemberSlug(author.id) || toMemberSlug(author.name)
  return hasOwnTalk(card) && slug && own?.on !== false
    ? [{ slug, name: author.name, role: own?.role ?? null }]
    : []
}

/** True when the card's author answers what is said to it. */
export const hasOwnTalk = ({ kind, author, id }: FeedCard): boolean =>
  (kind === 'proposal' || kind === 'question') && author.type === 'agent' && !id.startsWith('post:')

export function memberRoleLine(author: FeedAuthor, members: readonly FeedMember[] | null): string | null {
  const role = author.type === 'agent' && memberBehind(author, members)?.role?.replace(/\s+/g, ' ')
  if (!role) return null
  const line = (role.length > 40 && /\(([^()]{3,})\)$/.exec(role)?.[1]?.trim()) || role
  if (line.length <= 40) return line
  const start = cutText(line, 39)
  const blank = start.lastIndexOf(' ')
  return `${(blank > 20 ? start.slice(0, blank) : start).trimEnd()}…`
}

export const canBecomeWork = (
  card: FeedCard,
  replyId: string,
  who: FeedAuthor,
  kind?: FeedReply['kind'],
): boolean => who.type === 'agent' && kind !== 'question' && !card.work.some(work => work.replyId === replyId)

/** The known comments, followed by the new ones. */
export const joinReplies = (known: readonly FeedReply[], newer: readonly FeedReply[]): FeedReply[] => [
  ...new Map([...known, ...newer].map(reply => [reply.id, reply])).values(),
]

function memberBehind({ id, name }: FeedAuthor, members: readonly FeedMember[] | null) {
  const slugs = [id, name].map(toMemberSlug)
  return members?.find(member => slugs.includes(toMemberSlug(member.name)))
}
