/** New blocks, and blocks that become another kind. */
import type { BlockType } from '../../../../lib/docs/markdown/blocks'
import { drawMarkdown } from '../roundTrip/drawMarkdown'
import {
  caretToEnd,
  caretToStart,
  element,
  emptyParagraph,
  HEADING,
  isAtEnd,
  isAtStart,
  isEmptyParagraph,
  placeCaret,
  rangeAfter,
  settleLine,
  showsNothing,
} from './caret'
import { newListItem } from './lists'

/** Blocks whose kind the person has chosen, and which have had no words yet. */
export const unwritten = new WeakSet<Element>()

/** Puts an empty block of a kind in a block's place, or one with the content given, and the caret at its end. */
export function convertBlockTo(block: Element, type: BlockType, content: Node[] = []): Element {
  const { outer, line } = newBlock(type)
  if (type === 'code' && content.length) line.replaceChildren(content.map(node => node.textContent).join(''))
  else if (content.length) line.replaceChildren(...content)
  else if (type !== 'p') unwritten.add(outer)
  block.replaceWith(outer)
  caretToEnd(line)
  return outer
}

/** A paragraph or heading takes its words along. Any other block stays, and the new one goes below it. */
export function turnBlockInto(block: Element, type: BlockType): void {
  const holdsWords =
    block.matches(`p, div, ${HEADING}`) && !(type === 'code' && block.querySelector('img, a'))
  if (holdsWords && !showsNothing(block)) convertBlockTo(block, type, Array.from(block.childNodes))
  else convertBlockTo(emptyBlockAt(block), type)
}

/** The block itself when there is nothing in it, else a new paragraph below it. */
export function emptyBlockAt(block: Element): Element {
  if (showsNothing(block)) return block
  block.after(emptyParagraph())
  return block.nextElementSibling!
}

/** The caret goes to an empty paragraph below. */
export function replaceBlockWithMarkdown(block: Element, markdown: string): Element | undefined {
  if (!block.parentNode) return
  const nodes = drawMarkdown(markdown)
  const first = nodes.firstElementChild ?? undefined
  const below = emptyParagraph()
  block.replaceWith(nodes, below)
  placeCaret(below, 0)
  return first
}

/** Split at either end, the block is untouched, and keeps its source. */
export function splitTextBlock(block: Element, caret: Range): void {
  const next = emptyParagraph()
  if (isAtEnd(caret, block)) {
    block.after(next)
    placeCaret(next, 0)
  } else if (isAtStart(caret, block)) block.before(next)
  else {
    next.replaceChildren(rangeAfter(caret, block).extractContents())
    block.after(next)
    settleLine(block)
    settleLine(next)
    caretToStart(next)
  }
}

/** Below a table, a card or a listing at the very end there would be nowhere to go on writing. */
export function keepLineAtEnd(root: HTMLElement): void {
  const last = root.lastElementChild
  if (!last || last.matches('[contenteditable="false"], pre')) root.append(emptyParagraph())
}

export function caretToLineAtEnd(root: HTMLElement): void {
  const last = root.lastElementChild
  placeCaret(last && isEmptyParagraph(last) ? last : root.appendChild(emptyParagraph()), 0)
}

function newBlock(type: BlockType): { outer: Element; line: Element } {
  if (type === 'bullet' || type === 'ordered' || type === 'task') {
    const { item, line } = newListItem(type === 'task')
    const outer = element(type === 'ordered' ? 'ol' : 'ul', item)
    outer.toggleAttribute('data-md-tasks', type === 'task')
    return { outer, line }
  }
  const name = type === 'quote' ? 'blockquote' : type === 'code' || /^h\d$/.test(type) ? type : 'p'
  const line = document.createElement(name)
  line.append(element('br'))
  return { outer: type === 'code' ? element('pre', line) : line, line }
}
