import { finiteNumber } from '../base/json/fields'

export type DailyCap =
  | { set: true; usd: number; invalid?: never }
  | { set: false; usd?: never; invalid?: never }
  | { invalid: true; set?: never; usd?: never }

/** The one reading of a stored or typed amount of dollars. No amount means the general limit, never 0. */
export function readDailyCapUsd(value: unknown): DailyCap {
  const given = typeof value === 'string' ? value.trim() : (value ?? '')
  if (given === '') return { set: false }
  const usd = finiteNumber(typeof given === 'string' ? given.replace(/^\$/, '') : given)
  return usd === null || usd < 0 ? { invalid: true } : { set: true, usd }
}
