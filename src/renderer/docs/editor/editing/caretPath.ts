/** A caret position that outlives the elements it was in. A run of text nodes counts as one, as it will after a redraw. */
import { layOutWithinReach } from '../longDocument'
import { emptyParagraph, isEmptyParagraph, lengthOf, placeCaret, rangeIn, revealCaret } from './caret'

export interface CaretPath {
  /** The child indexes from the root down. */
  path: number[]
  offset: number
}

/** The path doesn't count empty paragraphs, which no text holds. One that held the caret has to be made again. */
export interface Caret extends CaretPath {
  inEmptyParagraph: boolean
}

export function captureCaret(root: HTMLElement): Caret | undefined {
  const range = rangeIn(root)
  if (!range || range.endContainer === root) return
  const { path, offset } = captureCaretPath(root, range.endContainer, range.endOffset)
  const empty = Array.from(root.querySelectorAll(':scope > p:not([data-md-raw])')).filter(isEmptyParagraph)
  const inEmptyParagraph = empty.some(paragraph => paragraph.contains(range.endContainer))
  path[0]! -= empty.filter(paragraph => range.comparePoint(paragraph, lengthOf(paragraph)) < 0).length
  return { path, offset, inEmptyParagraph }
}

export function restoreCaret(root: HTMLElement, caret: Caret, { reveal }: { reveal: boolean }): void {
  const index = Math.min(caret.path[0]!, root.childElementCount)
  const block = root.children[index]
  layOutWithinReach(root, block)
  if (caret.inEmptyParagraph) {
    placeCaret(
      block && isEmptyParagraph(block) ? block : root.insertBefore(emptyParagraph(), block ?? null),
      0,
    )
  } else {
    const { node, offset } = resolveCaretPath(root, caret)
    placeCaret(node, offset)
  }
  if (reveal) revealCaret(root)
}

export function captureCaretPath(root: Node, node: Node, offset: number): CaretPath {
  const path: number[] = []
  let start = node
  let fromStart = offset
  while (continuesText(start)) {
    start = start.previousSibling!
    fromStart += lengthOf(start)
  }
  for (let step = start; step !== root && step.parentNode; step = step.parentNode) {
    let index = 0
    for (let earlier = step.previousSibling; earlier; earlier = earlier.previousSibling)
      if (!continuesText(earlier)) index++
    path.unshift(index)
  }
  return { path, offset: fromStart }
}

/** A path that leads nowhere any more ends at the end of the deepest node that is still there. */
export function resolveCaretPath(root: Node, { path, offset }: CaretPath): { node: Node; offset: number } {
  let node = root
  for (const index of path) {
    const child = Array.from(node.childNodes).filter(each => !continuesText(each))[index]
    if (!child) return { node, offset: lengthOf(node) }
    node = child
  }
  let left = offset
  while (left > lengthOf(node) && node.nextSibling && continuesText(node.nextSibling)) {
    left -= lengthOf(node)
    node = node.nextSibling
  }
  return { node, offset: Math.min(left, lengthOf(node)) }
}

const continuesText = (node: Node) => node instanceof Text && node.previousSibling instanceof Text
