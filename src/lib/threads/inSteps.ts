/** The longest that a list holds up everything else in the main process, in milliseconds. */
const STEP_MS = 4

/** Goes through a long list and lets others have their turn every few milliseconds. */
export async function forEachInSteps<Item>(
  items: Iterable<Item>,
  visit: (item: Item) => void,
): Promise<void> {
  let began = performance.now()
  for (const item of items) {
    visit(item)
    if (performance.now() - began < STEP_MS) continue
    await new Promise(setImmediate)
    began = performance.now()
  }
}
