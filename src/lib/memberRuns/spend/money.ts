/** Money is counted in whole microdollars, by the UTC day. */
import { finiteNumber } from '../../base/json/fields'

export const MICRODOLLARS = 1_000_000

/** Null for what is no amount, so that a cost that isn't known never reads as 0. */
export function toMicros(dollars: unknown): number | null {
  const amount = finiteNumber(dollars)
  return amount === null || amount < 0 ? null : Math.round(amount * MICRODOLLARS)
}

export const fromMicros = (amount?: number | null): number => (amount ?? 0) / MICRODOLLARS

export const utcDay = (time?: Date | number): string => validTime(time).toISOString().slice(0, 10)

export const nextUtcMidnight = (time?: Date | number): string =>
  new Date(validTime(time).setUTCHours(24, 0, 0, 0)).toISOString()

/** Now, when the time is missing or invalid. */
export function validTime(time?: Date | number): Date {
  const date = new Date(time ?? Number.NaN)
  return Number.isNaN(date.getTime()) ? new Date() : date
}
