/** A post of a business's team channel, with its comments and hand-offs, as a card. */
import type { FeedAuthorWire, FeedCardWire, FeedWorkWire } from '../../../types'
import { type Fields, listOf, recordOf, trimmedTextOf as text } from '../../base/json/fields'
import { ellipsize } from '../../base/text/plainText'

export type PostCard = FeedCardWire & Required<Pick<FeedCardWire, 'replies' | 'work'>>

/** By the state of the receipt. Work that was only delivered isn't being done yet. */
const STATUS = new Map<unknown, Pick<FeedWorkWire, 'status' | 'message'>>([
  ['pending', { status: 'failed', message: 'Not sent yet' }],
  ['delivered', { status: 'waiting', message: null }],
  ['accepted', { status: 'waiting', message: null }],
  ['running', { status: 'working', message: null }],
  ['blocked', { status: 'needs_you', message: 'Blocked' }],
  ['done', { status: 'done', message: null }],
])

export function postCard(post: Fields, comments: Fields[] = []): PostCard {
  const [id, kind] = [text(post.post_id), text(post.kind)]
  return {
    id,
    kind: ['result', 'failed', 'review'].includes(kind) ? 'result' : 'post',
    title: '',
    body: text(post.content),
    author: authorOf(post),
    created_at: text(post.created_at),
    state: kind === 'failed' ? 'failed' : kind === 'review' ? 'pending' : 'done',
    needs_decision: false,
    can_decide: false,
    reactions: [],
    replies: comments.map(comment => ({
      id: text(comment.reply_id),
      text: text(comment.content),
      author: authorOf(comment),
      at: text(comment.created_at),
    })),
    reply_count: comments.length,
    work: handoffsOf(post).flatMap(({ assignment, receipt }) => workOf(assignment, receipt) ?? []),
    source: { type: 'tuskel', id },
  }
}

export const handoffsOf = (post: Fields) =>
  listOf(post.assignments)
    .map(recordOf)
    .map(({ assignment, receipt }) => ({ assignment: recordOf(assignment), receipt: recordOf(receipt) }))

/** What the teammate gets to read. It holds no ids: those go in the request's own fields. */
export function handoffText(post: Fields, chosen: Fields, comments: Fields[]): string {
  const said = (comment: Fields, someone: string, longest: number) =>
    `${text(comment.member_name) || someone}: ${ellipsize(text(comment.content), longest)}`
  const others = comments.filter(comment => comment !== chosen).slice(-10)
  return [
    ellipsize(text(post.content), 8000),
    said(chosen, 'Teammate', 4000),
    ...(others.length
      ? [['Other comments:', ...others.map(other => said(other, 'Team', 1000))].join('\n')]
      : []),
  ].join('\n\n')
}

const authorOf = ({ member_id, member_name, member_type }: Fields): FeedAuthorWire => ({
  id: text(member_id),
  name: text(member_name) || 'Team',
  type: member_type === 'agent' ? 'agent' : 'user',
})

function workOf(assignment: Fields, receipt: Fields): FeedWorkWire | null {
  const [replyId, shown] = [text(assignment.source_reply_id), STATUS.get(receipt.state)]
  if (!replyId || !shown) return null
  const member =
    text(assignment.assignee_name) || text(receipt.assignee_name) || text(assignment.assignee_id) || 'Team'
  const owner = shown.status === 'done' ? {} : recordOf(receipt.next_owner)
  const ownerId = text(owner.member_id) || text(owner.id)
  const ownerType = (owner.member_type ?? owner.type) === 'agent' ? 'agent' : 'user'
  const isRouted = [assignment.routed_by, recordOf(receipt.routing).routed_by].includes('router')
  return {
    id:
      text(receipt.claim_post_id) ||
      text(assignment.claim_post_id) ||
      `${text(assignment.source_post_id)}:${replyId}`,
    reply_id: replyId,
    member,
    ...shown,
    receipt_state: text(receipt.state),
    accepted_at: text(receipt.accepted_at) || null,
    next_owner: ownerId ? `${ownerType}:${ownerId}` : null,
    next_owner_name: text(owner.member_name) || text(owner.name) || null,
    next_action: text(receipt.next_action) || null,
    routed_via: isRouted ? member : null,
    context_text: text(assignment.content) || null,
    card_id: null,
    result_card_id: text(receipt.result_post_id) || null,
    can_retry: receipt.state === 'pending',
  }
}
