/** Whole blocks change places. Nothing inside them is touched, so they keep their source. */
import { drawMarkdown } from '../roundTrip/drawMarkdown'
import { serializeBlock } from '../roundTrip/elementToMarkdown'
import { isList } from '../roundTrip/listMarkdown'
import { placeItemsElsewhere } from './lists'

/** Front matter has to stay at the top. */
export const isFixedBlock = (block: Element): boolean => block.hasAttribute('data-md-frontmatter')

export function moveBlock(block: Element, step: -1 | 1): void {
  const other = step < 0 ? block.previousElementSibling : block.nextElementSibling
  if (!other || isFixedBlock(block) || isFixedBlock(other)) return
  // The neighbour is the one that moves, so the block keeps the focus.
  if (step < 0) block.after(other)
  else block.before(other)
}

/** The copy is drawn from the block's text, so that it shares nothing that runs in the first. */
export function duplicateBlock(block: Element): void {
  if (isFixedBlock(block)) return
  const copy = drawMarkdown(serializeBlock(block).text)
  // Two lists below each other would be read as one, so the copy joins the list.
  if (isList(block))
    block.append(...placeItemsElsewhere(copy.firstElementChild!.querySelectorAll(':scope > li')))
  else block.after(copy)
}
