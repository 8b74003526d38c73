/** Picking and ordering. Ties always keep the order in which the items came. */

type Rank<Item> = (item: Item) => number

/** The first of each value, without the empty ones. */
export const unique = <Item>(items: readonly (Item | null | undefined)[]): Item[] =>
  (items.length > 1 ? [...new Set(items)] : items).filter((item): item is Item => Boolean(item))

export const count = <Item>(items: readonly Item[], isCounted: (item: Item) => boolean): number =>
  items.reduce((sum, item) => sum + Number(isCounted(item)), 0)

/** Lowest first; a later rank decides only where the earlier ones tie. */
export const sortedBy = <Item>(items: readonly Item[], ...ranks: Rank<Item>[]): Item[] =>
  items.length > 1 ? items.toSorted((one, other) => compare(one, other, ranks)) : [...items]

/** What `sortedBy` would put first. */
export function firstBy<Item>(items: readonly Item[], ...ranks: Rank<Item>[]): Item | undefined {
  return items.length
    ? items.reduce((first, item) => (compare(item, first, ranks) < 0 ? item : first))
    : undefined
}

export function groupBy<Item>(items: readonly Item[], keyOf: (item: Item) => string): Map<string, Item[]> {
  const groups = new Map<string, Item[]>()
  for (const item of items) addTo(groups, keyOf(item), item)
  return groups
}

export function addTo<Item>(groups: Map<string, Item[]>, key: string, item: Item): void {
  const group = groups.get(key)
  if (group) group.push(item)
  else groups.set(key, [item])
}

/** How many items two lists share at their beginning and, of the others, at their end. */
export function sharedEnds<Item>(
  one: readonly Item[],
  other: readonly Item[],
  isSame: (one: Item, other: Item) => boolean = Object.is,
): { start: number; end: number } {
  const shorter = Math.min(one.length, other.length)
  let start = 0
  while (start < shorter && isSame(one[start]!, other[start]!)) start++
  let end = 0
  while (start + end < shorter && isSame(one.at(-1 - end)!, other.at(-1 - end)!)) end++
  return { start, end }
}

function compare<Item>(one: Item, other: Item, ranks: Rank<Item>[]): number {
  for (const rank of ranks) {
    const difference = rank(one) - rank(other)
    if (difference) return difference
  }
  return 0
}
