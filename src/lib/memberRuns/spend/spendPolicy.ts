/** What a member may spend in a day, and the hold that says so when it may not. No value means unlimited; 0 means off. */
import { recordOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { readDailyCapUsd } from '../dailyCap'
import { readLoopsFile } from '../readLoopsFile'
import { fromMicros, MICRODOLLARS, nextUtcMidnight, toMicros } from './money'
import type { SpendBook } from './spendBook'
import { cleanSlug } from './spendFiles'

export const DEFAULT_DAILY_CAP_USD = 5
const DEFAULT_RESERVATION_USD = 1
const FIX = 'Raise it in Manage teammate.'

export interface SpendPolicy {
  capMicros: number
  capIsDefault: boolean
  /** What one start of an engine reserves. */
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
  /** Null when spending is off: that doesn't end at midnight. */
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
    capMicros: Math.round((cap.usd ?? DEFAULT_DAILY_CAP_USD) * MICRODOLLARS),
    capIsDefault: !cap.set,
    reservationMicros,
    missingMember: !row,
  }
}

/** Whether one more reservation is too much. Estimates count against a declared cap, but not against the default one. */
export function overLimit(policy: SpendPolicy, book: SpendBook, estimated: boolean): boolean {
  const { capMicros, capIsDefault, reservationMicros } = policy
  if (!capIsDefault) return book.estCost + reservationMicros > capMicros
  return estimated ? book.billedCost >= capMicros : book.billedCost + reservationMicros > capMicros
}

export function limitHold(member: string, policy: SpendPolicy, book: SpendBook): LimitHold {
  const capUsd = fromMicros(policy.capMicros)
  const spendOff = capUsd === 0
  return {
    hold: true,
    code: 'budget_exceeded',
    reason: spendOff
      ? `Spending is off for this teammate. ${FIX}`
      : `Reached today's spend limit of $${capUsd.toFixed(2)}. ${FIX}`,
    slug: cleanSlug(member),
    until: spendOff ? null : nextUtcMidnight(new Date(book.date)),
    spendOff,
    spentUsd: fromMicros(book.estCost),
    capUsd,
    fix: FIX,
  }
}
