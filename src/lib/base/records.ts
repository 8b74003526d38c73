/** Small changes of records and sets that are never changed in place. */

export function without<Value>(record: Record<string, Value>, key: string): Record<string, Value> {
  if (!(key in record)) return record
  const { [key]: _, ...rest } = record
  return rest
}

/** An absent value leaves the record as it is. */
export const withEntry = <Value>(
  record: Record<string, Value>,
  key: string,
  value: Value | undefined,
): Record<string, Value> =>
  value === undefined || record[key] === value ? record : { ...record, [key]: value }

export const withMember = <Item>(set: ReadonlySet<Item>, item: Item): ReadonlySet<Item> =>
  set.has(item) ? set : new Set(set).add(item)

export function withoutMember<Item>(set: ReadonlySet<Item>, item: Item): ReadonlySet<Item> {
  if (!set.has(item)) return set
  const rest = new Set(set)
  rest.delete(item)
  return rest
}

/** The base with everything that the other records say; what they leave open stays. */
export const overlaid = <Base extends object>(base: Base, ...others: Partial<Base>[]): Base =>
  Object.assign(
    { ...base },
    ...others.map(other =>
      Object.fromEntries(Object.entries(other).filter(([, value]) => value !== undefined)),
    ),
  )
