/** The rules that all readers share. What doesn't fit is null; nothing throws. */
import { finiteNumber, listOf, recordOf, trimmedTextOf } from '../../../base/json/fields'
import { ellipsize } from '../../../base/text/plainText'
import type { FeedAuthor } from '../records'

export const text = (value: unknown): string | null => trimmedTextOf(value) || null

export const firstOf = (...values: unknown[]): string | null => values.map(text).find(Boolean) ?? null

export function cut(value: unknown, longest: number): string | null {
  const whole = text(value)
  return whole && ellipsize(whole, longest)
}

export const count = (value: unknown): number => Math.max(0, Math.floor(finiteNumber(value) ?? 0))

export const time = (value: unknown): string | null =>
  Number.isNaN(Date.parse(trimmedTextOf(value))) ? null : text(value)

export const oneOf = <Word extends string>(words: readonly Word[], value: unknown): Word | null =>
  words.find(word => word === text(value)) ?? null

/** The entries of a list that can be read. */
export const each = <Item>(list: unknown, read: (raw: unknown, index: number) => Item | null): Item[] =>
  listOf(list)
    .map((raw, index) => read(raw, index))
    .filter(item => item !== null)

export function author(raw: unknown): FeedAuthor {
  const { id, name, type } = recordOf(raw)
  return { id: text(id) ?? '', name: text(name) ?? 'Team', type: type === 'user' ? 'user' : 'agent' }
}
