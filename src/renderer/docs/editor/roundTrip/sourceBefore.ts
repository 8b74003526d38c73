/**
 * What a block was before the person changed it still tells how its lines begin and end. That stays out of the page, where
 * the words that they deleted would be copied and published along with it.
 */
const sources = new WeakMap<Element, string>()

/** Empty for a block that is new. */
export const sourceBefore = (block: Element): string => sources.get(block) ?? ''

/** For a block whose content has changed. */
export function dropSource(block: HTMLElement): void {
  if (block.dataset.mdRaw) sources.set(block, block.dataset.mdRaw)
  delete block.dataset.mdRaw
  delete block.dataset.mdRendered
}

/** For one that is written anew, however it was. */
export function forgetSource(block: HTMLElement): void {
  dropSource(block)
  sources.delete(block)
}
