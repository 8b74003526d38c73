/**
 * Runs the task for all items, with a limited number at a time. After a failure it starts no more, and rejects once the
 * running ones have ended.
 */
export async function inParallel<Item>(
  items: readonly Item[],
  atOnce: number,
  task: (item: Item) => Promise<unknown>,
): Promise<void> {
  const failures: unknown[] = []
  let next = 0
  async function work() {
    while (next < items.length && failures.length === 0)
      await task(items[next++]!).catch(error => failures.push(error))
  }
  await Promise.all(Array.from({ length: Math.min(atOnce, items.length) }, work))
  if (failures.length > 0) throw failures[0]
}
