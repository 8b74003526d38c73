/** What has come to a list since it was last drawn. */
export interface ListChange<Item> {
  /** How many rows came before the first. */
  earlier: number
  later: readonly Item[]
}

export function listChange<Item>(
  before: readonly Item[],
  now: readonly Item[],
  idOf: (item: Item) => string,
): ListChange<Item> {
  const [first] = before
  const last = before.at(-1)
  if (first === undefined || last === undefined) return { earlier: 0, later: [] }
  return {
    earlier: Math.max(
      0,
      now.findIndex(item => idOf(item) === idOf(first)),
    ),
    later: now.slice(now.findLastIndex(item => idOf(item) === idOf(last)) + 1 || now.length),
  }
}
