/**
 * In a long document the blocks out of sight aren't laid out, which is what keeps opening and typing fast. The browser's
 * editing doesn't see such blocks: Backspace would delete right across them. So those that a key can reach are exempt.
 *
 * After every key the browser asks of each block whether it has come into sight. In a huge document that alone takes
 * half a frame, so there it watches only the blocks near the window and in the selection.
 */
import { blockAt, rangeIn } from './editing/caret'

const LONG_FROM_BLOCKS = 400
const HUGE_FROM_BLOCKS = 2000
/** A key may move the caret across a rule, to the block behind it. */
const REACH = 2
/** Blocks around the window's top, more than the tallest window holds. */
const NEAR = 120

/** `target` is a block that the caret is about to be put into. */
export function layOutWithinReach(root: HTMLElement, target?: Element): void {
  const isHuge = root.toggleAttribute('data-huge', root.childElementCount > HUGE_FROM_BLOCKS)
  if (!root.toggleAttribute('data-long', root.childElementCount > LONG_FROM_BLOCKS)) return
  const range = rangeIn(root)
  const selected = range ? [range.startContainer, range.endContainer].map(node => blockAt(root, node)) : []
  const reached = [root.firstElementChild, root.lastElementChild, target, ...selected]
  markInReach(root, new Set(reached.flatMap(block => around(block, REACH))))
  if (isHuge)
    markNear(root, new Set([...around(firstInSight(root), NEAR), ...(range ? blocksIn(root, range) : [])]))
}

/** Only a huge document has to be told of scrolling and selecting. */
export function followSight(root: HTMLElement, { signal }: AbortController): void {
  const follow = ({ target }: Event) => {
    if (root.hasAttribute('data-huge') && (target as Node).contains(root) && root.checkVisibility())
      layOutWithinReach(root)
  }
  for (const name of ['scroll', 'selectionchange'])
    document.addEventListener(name, follow, { signal, capture: true })
}

const markInReach = marker('data-in-reach')
const markNear = marker('data-near')

/** Moves an attribute to these blocks of a root, from those that had it. */
function marker(attribute: string) {
  const marked = new WeakMap<Element, Set<Element>>()
  return (root: Element, blocks: Set<Element>) => {
    for (const block of marked.get(root) ?? []) if (!blocks.has(block)) block.removeAttribute(attribute)
    for (const block of blocks) block.toggleAttribute(attribute, true)
    marked.set(root, blocks)
  }
}

function around(block: Element | null | undefined, count: number): Element[] {
  const blocks: Element[] = []
  for (const side of ['previousElementSibling', 'nextElementSibling'] as const)
    for (let near = block, steps = 0; near && steps <= count; near = near[side], steps++) blocks.push(near)
  return blocks
}

function firstInSight({ children }: Element): Element | undefined {
  let [low, high] = [0, children.length - 1]
  while (low < high) {
    const middle = (low + high) >> 1
    if (children[middle]!.getBoundingClientRect().bottom < 0) low = middle + 1
    else high = middle
  }
  return children[low]
}

/** Empty for a selection within one block: it is in reach. */
function blocksIn(root: Element, range: Range): Element[] {
  if (range.collapsed || range.commonAncestorContainer !== root) return []
  const { startContainer, startOffset, endContainer, endOffset } = range
  const blocks = Array.from(root.children)
  const placeOf = (node: Node, offset: number) =>
    node === root ? offset : blocks.findIndex(block => block.contains(node))
  return blocks.slice(placeOf(startContainer, startOffset), placeOf(endContainer, endOffset) + 1)
}
