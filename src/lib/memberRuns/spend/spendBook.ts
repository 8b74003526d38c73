/** One member's spend of one day, as its ledger file holds it, and the two entries that change it. Pure. */
import { finiteNumber, recordOf, textOf } from '../../base/json/fields'

export const SPEND_SCHEMA = 'nuvro.member_spend.v1'

export interface OpenReservation {
  amount: number
  at: string | null
  /** The person pays for this engine through their own sign-in; the amount only estimates its use. */
  estimated?: true
}

export interface SpendBook {
  schema: typeof SPEND_SCHEMA
  date: string
  runs: number
  /** Everything reserved or settled, estimates included. */
  estCost: number
  billedCost: number
  /** By run id. */
  reservations: Record<string, OpenReservation>
  updatedAt: string | null
}

/** What another day left counts as an empty book. */
export function normalizeLedger(stored: unknown, date: string): SpendBook {
  const book = recordOf(stored).date === date ? recordOf(stored) : {}
  const estCost = countOf(book.estCost) ?? 0
  return {
    schema: SPEND_SCHEMA,
    date,
    runs: countOf(book.runs) ?? 0,
    estCost,
    billedCost: Math.min(countOf(book.billedCost) ?? estCost, estCost),
    reservations: Object.fromEntries(
      Object.entries(recordOf(book.reservations)).flatMap(([runId, entry]) => {
        const { amount, at, estimated } = recordOf(entry)
        const held = countOf(finiteNumber(amount))
        if (held === null) return []
        return [[runId, { amount: held, at: textOf(at) || null, ...(estimated === true && { estimated }) }]]
      }),
    ),
    updatedAt: textOf(book.updatedAt) || null,
  }
}

export const reservationOf = ({ reservations }: SpendBook, runId: string): OpenReservation | undefined =>
  Object.hasOwn(reservations, runId) ? reservations[runId] : undefined

export const withReservation = (book: SpendBook, runId: string, reservation: OpenReservation): SpendBook => ({
  ...charged(book, reservation, reservation.amount),
  runs: book.runs + 1,
  reservations: { ...book.reservations, [runId]: reservation },
})

/** A cost that isn't known leaves the reserved amount counted: the engine may have spent it without saying so. */
export function withSettlement(book: SpendBook, runId: string, cost: number | null): SpendBook {
  const { [runId]: open, ...reservations } = book.reservations
  return { ...(open && cost !== null ? charged(book, open, cost - open.amount) : book), reservations }
}

const charged = (book: SpendBook, { estimated }: OpenReservation, amount: number): SpendBook => ({
  ...book,
  estCost: Math.max(0, book.estCost + amount),
  billedCost: Math.max(0, book.billedCost + (estimated ? 0 : amount)),
})

const countOf = (value: unknown): number | null =>
  typeof value === 'number' && Number.isInteger(value) && value >= 0 ? value : null
