/** What has come to a list since it was last drawn. */
export interface ListChange<Item> {
  hasEarlier: boolean
  later: readonly Item[]
}

export function listChange<Item>(
  before: readonly Item[],
  now: readonly Item[],
  idOf: (item: Item) => string,
): ListChange<Item> {
  const [first] = before
  const last = before.at(-1)
  if (first === undefined || last === undefined) return { hasEarlier: false, later: [] }
  return {
    hasEarlier: now.findIndex(item => idOf(item) === idOf(first)) > 0,
    later: now.slice(now.findLastIndex(item => idOf(item) === idOf(last)) + 1 || now.length),
  }
}
