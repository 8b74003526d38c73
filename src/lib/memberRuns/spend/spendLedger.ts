/**
 * No paid engine starts without a reservation in its member's ledger. Books that can't be read hold spending and never
 * grant it, and nothing here repairs them. Changes take the ledger's lease; a look needs none, as the file is replaced whole.
 */
import { recordOf, textOf } from '../../base/json/fields'
import { readJsonStrict, writeJsonAtomic } from '../../projects/ownFiles'
import { fromMicros, toMicros, utcDay, validTime } from './money'
import { normalizeLedger, reservationOf, type SpendBook, withReservation, withSettlement } from './spendBook'
import { acquireSpendLease, cleanSlug, spendPath } from './spendFiles'
import {
  type AccountingHold,
  accountingHold,
  type BudgetHold,
  limitHold,
  overLimit,
  readSpendPolicy,
} from './spendPolicy'

const SLUG_REQUIRED = 'member slug is required'

export interface Reservation {
  hold: false
  slug: string
  runId: string
  reservedUsd: number
  reservedMicros: number
  date: string
  alreadyHeld?: true
}

export type Settlement =
  | { ok: true; settled: true; runId: string; retainedUsd: number | null; costUsd: number | null }
  | { ok: true; settled: false; alreadySettled?: true }
  | ({ ok: false } & AccountingHold)

export type SpendStatus =
  | {
      ok: true
      date: string
      runs: number
      estCostUsd: number
      billedCostUsd: number
      capUsd: number
      capIsDefault: boolean
      openReservations: number
    }
  | { ok: false; hold: AccountingHold }
  | { ok: false; error: string }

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
  { estimated = false } = {},
): Promise<Reservation | BudgetHold> {
  const id = runId.trim()
  return changeLedger<Reservation | BudgetHold>(root, slug, id, async () => {
    const time = validTime(now)
    const day = await readDay(root, slug, time)
    if (!day.ok) return { answer: day.hold }
    const { policy, book } = day
    const granted = (amount: number): Reservation => ({
      hold: false,
      slug: cleanSlug(slug),
      runId: id,
      reservedUsd: fromMicros(amount),
      reservedMicros: amount,
      date: book.date,
    })

    const held = reservationOf(book, id)
    if (held) return { answer: { ...granted(held.amount), alreadyHeld: true } }
    if (overLimit(policy, book, estimated)) return { answer: limitHold(slug, policy, book) }
    const amount = policy.reservationMicros
    return {
      answer: granted(amount),
      book: withReservation(book, id, { amount, at: time.toISOString(), ...(estimated && { estimated }) }),
    }
  })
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

export async function memberSpendStatus(
  root: string,
  slug: string,
  now?: Date | number,
): Promise<SpendStatus> {
  if (!cleanSlug(slug)) return { ok: false, error: SLUG_REQUIRED }
  const day = await readDay(root, slug, now)
  if (!day.ok) return day
  const { policy, book } = day
  return {
    ok: true,
    date: book.date,
    runs: book.runs,
    estCostUsd: fromMicros(book.estCost),
    billedCostUsd: fromMicros(book.billedCost),
    capUsd: fromMicros(policy.capMicros),
    capIsDefault: policy.capIsDefault,
    openReservations: Object.keys(book.reservations).length,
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
  return { ok: true, policy, book: normalizeLedger(stored.json, utcDay(time)) } as const
}

const corruptHold = (slug: string, error: string) =>
  accountingHold('accounting_corrupt', `${cleanSlug(slug)}.spend.json is corrupt: ${error}`)
