/**
 * No paid engine starts without a reservation in its member's ledger, which is all that its run may cost. Books that can't
 * be read hold spending and never grant it, and nothing here repairs them. Changes take the ledger's lease; a look needs
 * none, as the file is replaced whole.
 */
import type { MemberSpendStatus } from '../../../types'
import { recordOf, textOf } from '../../base/json/fields'
import { isPidAlive } from '../../base/process/processIdentity'
import { readJsonStrict, writeJsonAtomic } from '../../projects/ownFiles'
import { fromMicros, nextUtcMidnight, toMicros, utcDay, validTime } from './money'
import {
  normalizeLedger,
  reservationOf,
  type SpendBook,
  withoutKilledRuns,
  withReservation,
  withSettlement,
} from './spendBook'
import { acquireSpendLease, cleanSlug, spendPath } from './spendFiles'
import {
  type AccountingHold,
  accountingHold,
  type BudgetHold,
  countedRuns,
  leftToday,
  limitHold,
  overLimit,
  readSpendPolicy,
  type SpendPolicy,
  setAside,
} from './spendPolicy'

const SLUG_REQUIRED = 'member slug is required'

export interface Reservation {
  hold: false
  slug: string
  runId: string
  reservedUsd: number
  reservedMicros: number
  /** False when nothing limits the run: then the amount is only a first guess. */
  isLimited: boolean
  /** What an hour counts for an engine that tells no cost. */
  hourUsd: number
  date: string
  alreadyHeld?: true
}

export interface PaidRun {
  /** The person pays for the engine through their own sign-in. */
  estimated?: boolean
  /** How long it may take. An engine that keeps to a budget itself needs no end: it gets all that is left. */
  hours?: number
}

export type Settlement =
  | { ok: true; settled: true; runId: string; retainedUsd: number | null; costUsd: number | null }
  | { ok: true; settled: false; alreadySettled?: true }
  | ({ ok: false } & AccountingHold)

/**
 * A run id that holds a reservation never pays twice. Fails when the ledger can't be written.
 *
 * Without `now` the clock is read under the lease, so that a wait across midnight can't put yesterday's book over today's.
 */
export function reserveSpend(
  root: string,
  slug: string,
  runId: string,
  now?: Date | number,
  { estimated = false, hours = 1 }: PaidRun = {},
): Promise<Reservation | BudgetHold> {
  const id = runId.trim()
  return changeLedger<Reservation | BudgetHold>(root, slug, id, async () => {
    const time = validTime(now)
    const day = await readDay(root, slug, time)
    if (!day.ok) return { answer: day.hold }
    const { policy, book } = day
    const left = leftToday(policy, book, estimated)
    const unlimited = left === Number.POSITIVE_INFINITY
    const granted = (amount: number): Reservation => ({
      hold: false,
      slug: cleanSlug(slug),
      runId: id,
      reservedUsd: fromMicros(amount),
      reservedMicros: amount,
      isLimited: !unlimited,
      hourUsd: fromMicros(policy.reservationMicros),
      date: book.date,
    })

    const held = reservationOf(book, id)
    if (held) return { answer: { ...granted(held.amount), alreadyHeld: true } }
    if (overLimit(policy, book, estimated)) return { answer: limitHold(slug, policy, book) }
    const amount = amountFor(hours, left, policy)
    const reservation = {
      ...{ amount, at: time.toISOString(), pid: process.pid },
      ...(estimated && { estimated }),
      ...(unlimited && { unlimited }),
    }
    return { answer: granted(amount), book: withReservation(book, id, reservation) }
  })
}

/** Whole hours, as many as the run may take and the limit allows. */
function amountFor(hours: number, left: number, { reservationMicros }: SpendPolicy): number {
  if (left === Number.POSITIVE_INFINITY) return reservationMicros
  if (hours === Number.POSITIVE_INFINITY) return left
  return reservationMicros * Math.min(Math.ceil(hours), Math.floor(left / reservationMicros))
}

/** Puts the final cost in the reservation's place; null when it isn't known. Fails when the ledger can't be written. */
export async function settleSpend(
  root: string,
  slug: string,
  runId: string,
  costUsd: number | null = null,
): Promise<Settlement> {
  const id = runId.trim()
  const outcome = await changeLedger<Settlement>(root, slug, id, async () => {
    const stored = await readJsonStrict(spendPath(root, slug))
    if (!stored.ok) return { answer: { ok: false, ...corruptHold(slug, stored.error) } }
    if (stored.missing) return { answer: { ok: true, settled: false } }
    // A run that began before midnight belongs to the book of its own day.
    const book = normalizeLedger(stored.json, textOf(recordOf(stored.json).date))
    const open = reservationOf(book, id)
    if (!open) return { answer: { ok: true, settled: false, alreadySettled: true } }
    const cost = toMicros(costUsd)
    const amounts =
      cost === null
        ? { retainedUsd: fromMicros(open.amount), costUsd: null }
        : { retainedUsd: null, costUsd: fromMicros(cost) }
    return {
      answer: { ok: true, settled: true, runId: id, ...amounts },
      book: withSettlement(book, id, cost),
    }
  })
  return 'ok' in outcome ? outcome : { ok: false, ...outcome }
}

/** The hold that a billed reservation would meet now; null when it would be granted. */
export async function projectedBudgetHold(
  root: string,
  slug: string,
  now?: Date | number,
): Promise<BudgetHold | null> {
  if (!cleanSlug(slug)) return accountingHold('accounting_unreadable', SLUG_REQUIRED)
  const day = await readDay(root, slug, now)
  if (!day.ok) return day.hold
  return overLimit(day.policy, day.book, false) ? limitHold(slug, day.policy, day.book) : null
}

/** For an engine that doesn't tell its cost. `Infinity` when nothing limits it, or the books can't be read. */
export async function hoursLeftToday(root: string, slug: string, estimated: boolean): Promise<number> {
  const day = await readDay(root, slug)
  if (!day.ok) return Number.POSITIVE_INFINITY
  const { policy, book } = day
  return Math.max(0, Math.floor(leftToday(policy, book, estimated) / policy.reservationMicros))
}

export async function memberSpendStatus(
  root: string,
  slug: string,
  now?: Date | number,
): Promise<MemberSpendStatus> {
  if (!cleanSlug(slug)) return { ok: false, error: SLUG_REQUIRED }
  const day = await readDay(root, slug, now)
  if (!day.ok) return day
  const { policy, book } = day
  const openMicros = setAside(policy, book)
  return {
    ok: true,
    date: book.date,
    runs: book.runs,
    estCostUsd: fromMicros(book.estCost),
    billedCostUsd: fromMicros(book.billedCost),
    capUsd: fromMicros(policy.capMicros),
    capIsDefault: policy.capIsDefault,
    openReservations: Object.keys(book.reservations).length,
    countedUsd: fromMicros((policy.capIsDefault ? book.billedCost : book.estCost) - openMicros),
    openUsd: countedRuns(policy, book).some(({ unlimited }) => unlimited) ? null : fromMicros(openMicros),
    dayEndsAt: nextUtcMidnight(new Date(book.date)),
    hold: overLimit(policy, book, false) ? limitHold(slug, policy, book) : null,
  }
}

/** Decides under the lease, and answers only once the book that the decision gave is on disk. */
async function changeLedger<Answer>(
  root: string,
  slug: string,
  runId: string,
  decide: () => Promise<{ answer: Answer; book?: SpendBook }>,
): Promise<Answer | AccountingHold> {
  if (!cleanSlug(slug) || !runId)
    return accountingHold('accounting_unreadable', 'member slug and run id are required')
  const busy = accountingHold('accounting_locked', 'spend ledger is busy')
  const lease = await acquireSpendLease(root, slug)
  if (!lease) return busy
  try {
    const { answer, book } = await decide()
    if (!book) return answer
    // A computer that slept in between may have lost the lease to another, whose entry this write would erase.
    if (!(await lease.renew())) return busy
    await writeJsonAtomic(spendPath(root, slug), { ...book, updatedAt: new Date().toISOString() })
    return answer
  } finally {
    await lease.release()
  }
}

async function readDay(root: string, slug: string, time?: Date | number) {
  const policy = await readSpendPolicy(root, slug)
  if (!policy.ok) return policy
  const stored = await readJsonStrict(spendPath(root, slug))
  if (!stored.ok) return { ok: false, hold: corruptHold(slug, stored.error) } as const
  const now = validTime(time)
  const book = withoutKilledRuns(normalizeLedger(stored.json, utcDay(now)), {
    isAlive: isPidAlive,
    hourMicros: policy.reservationMicros,
    now: now.getTime(),
  })
  return { ok: true, policy, book } as const
}

const corruptHold = (slug: string, error: string) =>
  accountingHold('accounting_corrupt', `${cleanSlug(slug)}.spend.json is corrupt: ${error}`)
