/**
 * The sources of changed blocks, which still tell how their lines begin and end. They stay out of the page, where words
 * that the person deleted would be copied and published along with it.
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

/** For a block that is written entirely anew. */
export function forgetSource(block: HTMLElement): void {
  dropSource(block)
  sources.delete(block)
}
