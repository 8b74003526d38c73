/** The shelf: one row for each piece of approved work, from its wait to its result. */
import type { FeedCard, FeedPage, FeedWork } from '../records'
import { cardUnderMark, type FeedViewState } from './cardState'

export type ShelfLabel = 'Waiting' | 'Working' | 'Failed' | 'Needs you' | 'Finished' | 'Ready for review'

export interface ShelfRow {
  card: FeedCard
  label: ShelfLabel
  /** The approved card whose work this is. */
  origin: string
}

export interface FinishedPages {
  cards: FeedCard[]
  cursor: string | null
  /** More than the first page is loaded. */
  paged: boolean
}

export function workingShelfCards({ lists, byId, marks, exits }: FeedViewState): FeedCard[] {
  const isInPlace = (id: string) => exits[id]?.kind === 'approve' && exits[id].phase === 'hold'
  const positionOf = ({ waiting, run }: FeedCard) =>
    waiting ? (run?.position ?? Number.MAX_SAFE_INTEGER) : 0
  return [...new Set(Object.values(lists).flatMap(({ ids }) => ids))]
    .filter(id => byId[id] && marks[id]?.choice !== 'dismiss' && !isInPlace(id))
    .map(id => cardUnderMark(byId[id]!, marks[id]))
    .filter(card => card.state === 'working' || card.waiting)
    .sort(
      (a, b) =>
        positionOf(a) - positionOf(b) ||
        timeOf(b.decision?.at ?? b.createdAt) - timeOf(a.decision?.at ?? a.createdAt),
    )
}

export const waitsForReview = ({ needsDecision, id }: FeedCard): boolean =>
  needsDecision && id.endsWith(':accept')

export function shelfLabel(card: FeedCard, work?: FeedWork): ShelfLabel {
  const status = work?.status
  if (card.state === 'failed' || status === 'failed') return 'Failed'
  if (status === 'needs_you') return 'Needs you'
  if (status === 'done') return 'Finished'
  if (waitsForReview(card) || status === 'review') return 'Ready for review'
  if (card.waiting || status === 'waiting') return 'Waiting'
  if (card.state === 'working' || status === 'working' || status === 'starting') return 'Working'
  return card.state === 'done' ? 'Finished' : 'Ready for review'
}

export function shelfRows(working: readonly FeedCard[], finished: readonly FeedCard[]): ShelfRow[] {
  const taskOf = ({ source }: FeedCard) => (source.type === 'task' ? source.id : '')
  const byTask = new Map(working.filter(taskOf).map(card => [taskOf(card), card.id]))
  const byResult = new Map(finished.flatMap(({ work }) => work).map(work => [work.resultCardId, work]))
  const rows = new Map<string, ShelfRow>()
  for (const card of working) {
    const origin = card.resultOf ?? card.id
    rows.set(origin, { card, label: card.waiting ? 'Waiting' : 'Working', origin })
  }
  for (const card of finished.filter(card => waitsForReview(card) || card.kind === 'result')) {
    const work = byResult.get(card.id)
    const origin = card.resultOf ?? work?.cardId ?? byTask.get(taskOf(card)) ?? card.id
    const label = shelfLabel(card, work)
    const row = rows.get(origin)
    const hasEnded = row?.label === 'Finished' || row?.label === 'Failed'
    if (hasEnded && (label === 'Ready for review' || timeOf(row.card.createdAt) > timeOf(card.createdAt)))
      continue
    rows.set(origin, { card, label, origin })
  }
  return [...rows.values()]
}

/** A fresh first page replaces only the front of what was paged in, as long as the two meet. */
export function withFinishedPage(
  known: FinishedPages,
  { cards, nextCursor }: FeedPage,
  isNext: boolean,
): FinishedPages {
  const byId = (all: FeedCard[]) => [...new Map(all.map(card => [card.id, card])).values()]
  if (isNext) return { cards: byId([...known.cards, ...cards]), cursor: nextCursor, paged: true }
  const seam = known.cards.findIndex(({ id }) => id === cards.at(-1)?.id)
  if (!known.paged || seam < 0 || !nextCursor) return { cards, cursor: nextCursor, paged: false }
  const older = known.cards.slice(seam + 1).filter(({ id }) => !cards.some(card => card.id === id))
  return { ...known, cards: [...cards, ...older] }
}

const timeOf = (time: string) => Date.parse(time) || 0
