/**
 * What a member may spend in a day, and the hold that says so when it may not. Without a limit of its own it has the
 * general one, which counts only what is billed: an engine on the person's subscription then runs without a limit. 0 means
 * off.
 */
import { recordOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { sum } from '../../base/statistics'
import { readDailyCapUsd } from '../dailyCap'
import { readLoopsFile } from '../readLoopsFile'
import { GENERAL_LIMIT_USD } from './generalLimit'
import { fromMicros, MICRODOLLARS, nextUtcMidnight, toMicros } from './money'
import type { SpendBook } from './spendBook'
import { cleanSlug } from './spendFiles'

const DEFAULT_RESERVATION_USD = 1
const FIX = 'Raise it in Manage teammate.'

export interface SpendPolicy {
  capMicros: number
  capIsDefault: boolean
  /** What an hour counts for an engine that tells no cost. No run starts with less than that left. */
  reservationMicros: number
  missingMember: boolean
}

export interface AccountingHold {
  hold: true
  code: 'accounting_unreadable' | 'accounting_locked' | 'accounting_corrupt'
  reason: string
}

export interface LimitHold {
  hold: true
  code: 'budget_exceeded'
  reason: string
  slug: string
  /** Null when midnight changes nothing: the limit allows no run at all, or one that is under way has the rest of it. */
  until: string | null
  spendOff: boolean
  spentUsd: number
  capUsd: number
  fix: string
}

export type BudgetHold = AccountingHold | LimitHold

export const accountingHold = (code: AccountingHold['code'], reason: string): AccountingHold => ({
  hold: true,
  code,
  reason,
})

export async function readSpendPolicy(
  root: string,
  member: string,
): Promise<({ ok: true } & SpendPolicy) | { ok: false; hold: AccountingHold }> {
  const unreadable = (reason: string) =>
    ({ ok: false, hold: accountingHold('accounting_unreadable', reason) }) as const
  const state = await readLoopsFile(root)
  if (!state.ok)
    return unreadable(`member-loops.json ${state.corrupt ? 'is corrupt' : 'unreadable'}: ${state.error}`)

  const slug = cleanSlug(member)
  const members = recordOf(recordOf(state.json).members)
  // Rows are named as the member's folder is, which may have capitals.
  const row = [members[member.trim()], members[slug]].find(isRecord)

  const cap = readDailyCapUsd(row?.dailyCapUsd)
  if (cap.invalid) return unreadable(`dailyCapUsd for ${slug} is not a number`)
  const isReservationUnset = readDailyCapUsd(row?.reservationUsd).set === false
  const reservationMicros = toMicros(isReservationUnset ? DEFAULT_RESERVATION_USD : row?.reservationUsd)
  if (reservationMicros === null) return unreadable(`reservationUsd for ${slug} is not a number`)

  return {
    ok: true,
    capMicros: Math.round((cap.usd ?? GENERAL_LIMIT_USD) * MICRODOLLARS),
    capIsDefault: !cap.set,
    // With hours that count as nothing, no limit would ever be reached.
    reservationMicros: reservationMicros || DEFAULT_RESERVATION_USD * MICRODOLLARS,
    missingMember: !row,
  }
}

/**
 * What today's limit leaves for one more run, in microdollars: without end for an estimate under the general limit, until
 * that much has really been billed.
 */
export function leftToday(policy: SpendPolicy, book: SpendBook, estimated: boolean) {
  const { capMicros, capIsDefault } = policy
  if (!capIsDefault) return capMicros - book.estCost
  const left = capMicros - book.billedCost
  return estimated && left + setAside(policy, book) > 0 ? Number.POSITIVE_INFINITY : left
}

/** What runs that are under way may still cost. */
export const setAside = (policy: SpendPolicy, book: SpendBook): number =>
  sum(countedRuns(policy, book).map(({ amount }) => amount))

/** The runs under way whose cost the limit counts. */
export const countedRuns = ({ capIsDefault }: SpendPolicy, { reservations }: SpendBook) =>
  Object.values(reservations).filter(({ estimated }) => !capIsDefault || !estimated)

export const overLimit = (policy: SpendPolicy, book: SpendBook, estimated: boolean): boolean =>
  leftToday(policy, book, estimated) < policy.reservationMicros

export function limitHold(member: string, policy: SpendPolicy, book: SpendBook): LimitHold {
  const capUsd = fromMicros(policy.capMicros)
  const spendOff = capUsd === 0
  const isTooLow = policy.capMicros < policy.reservationMicros
  const counted = policy.capIsDefault ? book.billedCost : book.estCost
  const isSetAside = policy.capMicros - counted + setAside(policy, book) >= policy.reservationMicros
  return {
    hold: true,
    code: 'budget_exceeded',
    reason: `${limitReason()} ${FIX}`,
    slug: cleanSlug(member),
    until: isTooLow || isSetAside ? null : nextUtcMidnight(new Date(book.date)),
    spendOff,
    spentUsd: fromMicros(book.estCost),
    capUsd,
    fix: FIX,
  }

  function limitReason(): string {
    if (spendOff) return 'Spending is off for this teammate.'
    const limit = `$${capUsd.toFixed(2)}`
    if (isTooLow)
      return `A run counts as at least $${fromMicros(policy.reservationMicros).toFixed(2)}, and today's limit is ${limit}.`
    return isSetAside
      ? `A run that is under way may use the rest of today's spend limit of ${limit}.`
      : `Reached today's spend limit of ${limit}.`
  }
}
