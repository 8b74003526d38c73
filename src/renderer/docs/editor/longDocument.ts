/**
 * In a long document the blocks out of sight aren't laid out, which is what keeps opening and typing fast. The browser's
 * editing doesn't see such blocks: Backspace would delete right across them. So those that a key can reach are exempt.
 */
import { blockAt, rangeIn } from './editing/caret'

const LONG_FROM_BLOCKS = 400
/** The next block may be a rule, and the caret then goes to the one after it. */
const REACH = 2

export function layOutWithinReach(root: HTMLElement): void {
  if (!root.toggleAttribute('data-long', root.childElementCount > LONG_FROM_BLOCKS)) return
  const range = rangeIn(root)
  const selected = range ? [range.startContainer, range.endContainer].map(node => blockAt(root, node)) : []
  const inReach = new Set<Element>()
  for (const block of [root.firstElementChild, root.lastElementChild, ...selected])
    for (const side of ['previousElementSibling', 'nextElementSibling'] as const)
      for (let near = block, steps = 0; near && steps <= REACH; near = near[side], steps++) inReach.add(near)

  for (const block of marked.get(root) ?? []) if (!inReach.has(block)) block.removeAttribute('data-in-reach')
  for (const block of inReach) block.toggleAttribute('data-in-reach', true)
  marked.set(root, inReach)
}

const marked = new WeakMap<Element, Set<Element>>()
