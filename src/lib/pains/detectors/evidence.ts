/** Summarizes log rows as the few numbers and short lists that a pain contains. */
import { type Fields, numberOf } from '../../base/json/fields'
import { sanitize } from '../finder/sanitize'

/** Most frequent first. */
export function countBy<Item>(items: readonly Item[], keyOf: (item: Item) => string): [string, number][] {
  const counts = new Map<string, number>()
  for (const key of items.map(keyOf)) counts.set(key, (counts.get(key) ?? 0) + 1)
  return [...counts].sort(([one, ones], [other, others]) => others - ones || compareTexts(one, other))
}

/** Such as "timeout x3". */
export const counted = <Item>(items: readonly Item[], keyOf: (item: Item) => string, most = Infinity) =>
  countBy(items, keyOf)
    .slice(0, most)
    .map(([key, times]) => `${key} x${times}`)

/** The most frequent texts, sanitized. Cleans equal texts only once, as logs are repetitive. */
export function examplesOf(texts: unknown[], { longest, most }: { longest: number; most: number }): string[] {
  const clean = new Map([...new Set(texts)].map(text => [text, sanitize(text, longest)]))
  return counted(texts, text => clean.get(text)!, most)
}

export const numbersOf = (rows: readonly Fields[], field: string): number[] =>
  rows.map(row => numberOf(row[field])).filter(value => value !== null)

export const timesOf = (rows: readonly { ts: number }[]): number[] => rows.map(({ ts }) => ts)

/** Independent of the machine's language. */
export const compareTexts = (one: string, other: string): number => Number(one > other) - Number(one < other)
