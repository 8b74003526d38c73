/** The cards that members are still writing, joined from the pieces of a round. */
import type { FeedPingEvent } from '../read/events'
import type { FeedVisual } from '../records'

export interface FeedDraft {
  key: string
  /** Where the person asked for cards. */
  place: 'top' | 'end'
  member: string
  title: string
  why: string
  visual: FeedVisual | null
  /** Why it won't become a card of its own. */
  note: string | null
  done: boolean
  /** A remark, not a proposal. */
  light: boolean
  cardId: string | null
}

export function withPingEvent(
  drafts: readonly FeedDraft[],
  event: FeedPingEvent,
  place: FeedDraft['place'],
): readonly FeedDraft[] {
  if (event.key === undefined) return drafts
  const member = event.member ?? 'Team'
  // A piece without a key belongs to its member's open draft.
  const known = drafts.findLast(
    draft => !draft.done && (event.key ? draft.key === `draft:${event.key}` : draft.member === member),
  )
  const key = `draft:${event.key ?? `${member}:${drafts.length}`}`
  const isLate = !known && drafts.some(draft => draft.key === key)
  if (isLate || (!known && event.kind !== 'card_started' && event.kind !== 'chunk')) return drafts
  const draft = known ?? {
    key,
    place,
    member,
    title: '',
    why: '',
    visual: null,
    note: null,
    done: false,
    light: false,
    cardId: null,
  }
  const next = { ...draft, ...changeOf(draft, event) }
  return known ? drafts.map(other => (other === known ? next : other)) : [...drafts, next]
}

function changeOf({ title, why }: FeedDraft, event: FeedPingEvent): Partial<FeedDraft> {
  switch (event.kind) {
    case 'card_started':
      return { light: event.note }
    case 'chunk':
      return event.field === 'title' ? { title: title + event.text } : { why: why + event.text }
    case 'visual':
      return { visual: event.visual }
    case 'card_done':
      return event.merged
        ? { done: true, note: 'Joined a card that is already here' }
        : { done: true, cardId: event.cardId }
    case 'card_dropped':
      return { done: true, note: event.reason ?? 'Set aside' }
    default:
      return {}
  }
}
