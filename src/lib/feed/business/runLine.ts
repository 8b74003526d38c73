/**
 * At most two members of a business computer work on approved cards at once. Further approvals wait here, and go out
 * when a page of cards shows a free slot. (A local project's tool keeps such a line itself.)
 */
import type { FeedChoice, FeedDecideAnswer, FeedDecisionWire } from '../../../types'
import { singleFlight } from '../../base/async/singleFlight'
import { MINUTE_MS } from '../../base/durations'
import { type Fields, numberOf, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { answered, type FeedAnswer } from '../answers'

const MAX_RUNNING = 2
/** An approval that the backend never lists counts as running this long. */
const SENT_GRACE_MS = 3 * MINUTE_MS

export interface RunLineNeeds {
  send: (cardId: string, choice: FeedChoice, key: string) => Promise<FeedAnswer>
  now: () => number
}

interface Approval {
  cardId: string
  /** From the person's tap: the backend knows a repetition by it. */
  key: string
  at: number
}

export type RunLine = ReturnType<typeof createRunLine>

export function createRunLine({ send, now }: RunLineNeeds) {
  let waiting: Approval[] = []
  let workingCount = 0
  const workingIds = new Set<string>()
  const sentAt = new Map<string, number>()

  const waitingFor = (id: unknown) => waiting.find(({ cardId }) => cardId === id)

  return {
    async decide(cardId: string, choice: FeedChoice, key: string): Promise<FeedAnswer<object>> {
      if (choice === 'dismiss') {
        const answer = await send(cardId, choice, key)
        // No later page has to list a dismissed card, and its approval mustn't go out after all.
        if (answer.ok) leave(cardId)
        return answer
      }
      const approval = waitingFor(cardId) ?? { cardId, key, at: now() }
      if (!waiting.includes(approval)) {
        if (hasFreeSlot()) return approve(approval)
        waiting.push(approval)
      }
      const outcome = { started: null, reason: null, mission_task_id: null }
      const decision = decisionOf(approval)
      return answered<FeedDecideAnswer>({ card: null, decision, outcome, replayed: false, waiting: true })
    },

    /** `listsAllWorking`: the page was asked for with the filter `working`. */
    observe(cards: unknown[], counts: unknown, listsAllWorking: boolean): void {
      const working = numberOf(recordOf(counts).working)
      if (working !== null) workingCount = Math.max(0, Math.floor(working))
      if (listsAllWorking) workingIds.clear()
      for (const card of cards.map(recordOf)) observeCard(card)
      if (listsAllWorking && !isRecord(counts)) workingCount = workingIds.size
    },

    pump: singleFlight(async () => {
      while (waiting.length > 0 && hasFreeSlot()) {
        const approval = waiting.shift()!
        if (!mayWorkLater(await approve(approval))) continue
        leave(approval.cardId)
        return void waiting.unshift(approval)
      }
    }),

    /** Notes on the cards which approvals wait: the backend can't know. */
    patchWaiting: (cards: unknown[]) =>
      cards.map(card => {
        const approval = waitingFor(recordOf(card).id)
        if (!approval) return card
        return {
          ...recordOf(card),
          needs_decision: false,
          state: 'pending',
          decision: decisionOf(approval),
          waiting: true,
        }
      }),
  }

  function observeCard({ id, state, decision }: Fields): void {
    const cardId = textOf(id)
    if (!cardId) return
    if (state === 'working') workingIds.add(cardId)
    else workingIds.delete(cardId)
    if (state === 'working' || state === 'done' || state === 'failed') sentAt.delete(cardId)
    if (isRecord(decision) || state !== 'pending') leave(cardId)
  }

  function hasFreeSlot(): boolean {
    for (const [cardId, at] of sentAt) if (now() - at > SENT_GRACE_MS) sentAt.delete(cardId)
    return Math.max(workingCount, new Set([...workingIds, ...sentAt.keys()]).size) < MAX_RUNNING
  }

  async function approve({ cardId, key }: Approval): Promise<FeedAnswer> {
    sentAt.set(cardId, now())
    const answer = await send(cardId, 'approve', key)
    if (!answer.ok) sentAt.delete(cardId)
    return answer
  }

  function leave(id: string): void {
    waiting = waiting.filter(({ cardId }) => cardId !== id)
  }
}

const decisionOf = ({ at }: Approval): FeedDecisionWire => ({
  choice: 'approve',
  by: 'you',
  at: new Date(at).toISOString(),
  note: null,
})

/** True when the approval wasn't refused: no connection, a lapsed sign-in, a backend in trouble. */
const mayWorkLater = (answer: FeedAnswer) =>
  !answer.ok && (answer.status >= 500 || [0, 401, 408, 429].includes(answer.status))
