/** One member's spend of one day, as its ledger file holds it, and the entries that change it. Pure. */
import { HOUR_MS, WEEK_MS } from '../../base/durations'
import { finiteNumber, recordOf, textOf } from '../../base/json/fields'

export const SPEND_SCHEMA = 'nuvro.member_spend.v1'

export interface OpenReservation {
  /** All that its run may cost. */
  amount: number
  at: string | null
  /** Whose run it is. Books of other programs don't say. */
  pid?: number
  /** The person pays for this engine through their own sign-in; the amount only estimates its use. */
  estimated?: true
  /** No limit held when it began. It may cost more than the amount. */
  unlimited?: true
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

/**
 * A book of an earlier day counts as empty. One of the coming week goes on: a clock that was put forward and back gives
 * no second limit. One of a later day doesn't: it would hold the member for months.
 */
export function normalizeLedger(stored: unknown, today: string): SpendBook {
  const storedDay = textOf(recordOf(stored).date)
  const isAhead = Date.parse(storedDay) - Date.parse(today)
  const date = isAhead > 0 && isAhead <= WEEK_MS ? storedDay : today
  const book = storedDay === date ? recordOf(stored) : {}
  const estCost = countOf(book.estCost) ?? 0
  return {
    schema: SPEND_SCHEMA,
    date,
    runs: countOf(book.runs) ?? 0,
    estCost,
    billedCost: Math.min(countOf(book.billedCost) ?? estCost, estCost),
    reservations: Object.fromEntries(
      Object.entries(recordOf(book.reservations)).flatMap(([runId, entry]) => {
        const { amount, at, pid, estimated, unlimited } = recordOf(entry)
        const held = countOf(finiteNumber(amount))
        if (held === null) return []
        const owner = countOf(pid)
        const facts = {
          ...(owner && { pid: owner }),
          ...(estimated === true && { estimated: true as const }),
          ...(unlimited === true && { unlimited: true as const }),
        }
        return [[runId, { amount: held, at: textOf(at) || null, ...facts }]]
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

/** A killed run counts by the hours in which it may have worked, so that a crash doesn't use up the day. */
export const withoutKilledRuns = (
  book: SpendBook,
  { isAlive, hourMicros, now }: { isAlive: (pid: number) => boolean; hourMicros: number; now: number },
): SpendBook =>
  Object.entries(book.reservations).reduce((left, [runId, { amount, at, pid }]) => {
    if (!pid || isAlive(pid)) return left
    const hours = hoursBegun(now - Date.parse(at ?? ''))
    return withSettlement(left, runId, Math.min(amount, hours * hourMicros))
  }, book)

export const hoursBegun = (elapsedMs: number): number => Math.max(1, Math.ceil(elapsedMs / HOUR_MS) || 0)

const charged = (book: SpendBook, { estimated }: OpenReservation, amount: number): SpendBook => ({
  ...book,
  estCost: Math.max(0, book.estCost + amount),
  billedCost: Math.max(0, book.billedCost + (estimated ? 0 : amount)),
})

const countOf = (value: unknown): number | null =>
  typeof value === 'number' && Number.isInteger(value) && value >= 0 ? value : null
