/**
 * Deleting at the edge of a line, and across several. The browser only ever deletes within a line: beyond one, it takes
 * along whatever can't be written in, with all neighbours of that sort.
 */
import { checkBoxOf, isList } from '../roundTrip/listMarkdown'
import { convertBlockTo } from './blockKinds'
import {
  caretToEnd,
  caretToStart,
  element,
  emptyParagraph,
  FIELD,
  HEADING,
  isAtEnd,
  isAtStart,
  isEmptyParagraph,
  lineAt,
  MARK,
  placeCaret,
  rangeIn,
  settleLine,
  showsNothing,
} from './caret'
import { caretAtItemStart, liftListItem, outdentListItem } from './lists'

type Change = () => void

const LINE_OR_CLOSED = `p, div, li, blockquote, pre, hr, ${HEADING}`

/** Undefined unless the caret is at the edge of its line. The change may do nothing. */
export function deletionAtEdge(
  root: HTMLElement,
  line: HTMLElement,
  caret: Range,
  isBackward: boolean,
): Change | undefined {
  if (line.matches(FIELD) || !(isBackward ? isAtStart : isAtEnd)(caret, line)) return
  const beside = besideLine(root, line, isBackward)
  const isBelowEmpty = isBackward && beside && isEmptyParagraph(beside)
  const plainer = isBackward && !isBelowEmpty && plainerKind(line, caret)
  if (plainer) return plainer
  return () => {
    if (beside?.matches('hr')) beside.remove()
    else if (beside && isClosed(beside)) leaveEmptyParagraph(root, line, isBackward)
    else if (beside) mergeLines(...(isBackward ? ([beside, line] as const) : ([line, beside] as const)))
  }
}

/** Deletes the selection. Answers the caret. */
export function emptiedSelection(root: HTMLElement): Range | undefined {
  const range = rangeIn(root)
  if (range && spansLines(root, range)) deleteLines(root, range)
  else if (range && !range.collapsed) document.execCommand('delete')
  return rangeIn(root)
}

export const spansLines = (root: HTMLElement, range: Range): boolean => {
  const line = lineAt(root, range.startContainer)
  return !range.collapsed && (!line || line !== lineAt(root, range.endContainer))
}

/** Takes away what is selected and nothing else, and joins what is left of the first line and the last. */
export function deleteLines(root: HTMLElement, selected: Range): void {
  const range = withoutCutBlocks(root, selected)
  const [first, last] = [range.startContainer, range.endContainer].map(node => lineAt(root, node))
  // A line selected up to the start of the next isn't joined with it.
  const isWhole = first && last && isAtStart(range, first) && isAtStart(endOf(range), last)
  range.deleteContents()
  for (const list of root.querySelectorAll('ul, ol')) if (!list.querySelector('li')) list.remove()
  if (!first?.isConnected && last?.isConnected) caretToStart(last)
  else if (!first?.isConnected) {
    const paragraph = emptyParagraph()
    range.insertNode(paragraph)
    placeCaret(paragraph, 0)
  } else if (last?.isConnected && last !== first && !isWhole) mergeLines(first, last)
  else caretBehindWords(first)
}

/** Selects blocks that can't be written in as a whole, or not at all. */
export function withoutCutBlocks(root: HTMLElement, selected: Range): Range {
  const range = selected.cloneRange()
  const [from, to] = [range.startContainer, range.endContainer].map(node => closedAround(root, node))
  if (from) range.setStartBefore(from)
  if (to) range.setEndBefore(to)
  return range
}

/** Backspace at the start of a line first takes away what kind of line it is. */
function plainerKind(line: HTMLElement, caret: Range): Change | undefined {
  if (line.matches('li'))
    return caretAtItemStart(line, caret) ? () => outdentListItem(line) || liftListItem(line) : undefined
  if (line.matches('pre')) return () => showsNothing(line) && convertBlockTo(line, 'p')
  if (line.matches(`blockquote, ${HEADING}`))
    return () => {
      const paragraph = element('p', ...line.childNodes)
      line.replaceWith(paragraph)
      settleLine(paragraph)
      placeCaret(paragraph, 0)
    }
}

/** The next line above or below, or the block there that can't be written in. No key leaves a column. */
export function besideLine(
  root: HTMLElement,
  line: HTMLElement,
  isBackward: boolean,
): HTMLElement | undefined {
  const holder = line.closest<HTMLElement>('[data-md-col]') ?? root
  const walker = document.createTreeWalker(holder, NodeFilter.SHOW_ELEMENT, node =>
    (node as Element).matches(LINE_OR_CLOSED) ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP,
  )
  walker.currentNode = line
  let beside = isBackward ? walker.previousNode() : walker.nextNode()
  while (beside && isClosed(line) && line.contains(beside)) beside = walker.nextNode()
  if (beside && beside !== holder) return closedAround(holder, beside) ?? (beside as HTMLElement)
}

/** The whole block that can't be written in, if a node lies in one. */
function closedAround(holder: HTMLElement, node: Node): HTMLElement | undefined {
  let closed: HTMLElement | undefined
  for (let each: Node | null = node; each && each !== holder; each = each.parentNode)
    if (each instanceof HTMLElement && each.matches(LINE_OR_CLOSED) && isClosed(each)) closed = each
  return closed
}

/** A picture that stands alone counts, too: it isn't drawn into the words beside it. */
export const isClosed = (block: HTMLElement): boolean =>
  block.contentEditable === 'false' ||
  (block.matches('p') && !block.textContent.trim() && !showsNothing(block))

/** Only if the caret has another line to go to. */
function leaveEmptyParagraph(root: HTMLElement, line: HTMLElement, isBackward: boolean): void {
  const other = besideLine(root, line, !isBackward)
  if (!isEmptyParagraph(line) || !other || isClosed(other)) return
  line.remove()
  if (isBackward) caretToStart(other)
  else caretToEnd(wordsOf(other))
}

function mergeLines(first: HTMLElement, second: HTMLElement): void {
  if (isEmptyParagraph(first)) {
    first.remove()
    settleLine(second)
    caretToStart(second)
    return
  }
  const words = wordsOf(first)
  // Code stays apart.
  if (second.matches('pre') && !showsNothing(second)) {
    caretToEnd(words)
    return
  }
  const lists = Array.from(second.children).filter(isList)
  const start = wordsOf(second).firstChild
  // The space behind the check box goes with it.
  if (checkBoxOf(second) && start instanceof Text) start.data = start.data.replace(/^\s/, '')
  const moved = Array.from(wordsOf(second).childNodes).filter(node => !isList(node))
  const [index, next] = endOfWords(words)
  for (const node of moved)
    words.insertBefore(first.matches('pre') ? new Text(node.textContent ?? '') : node, next)
  if (first.matches('li')) first.append(...lists)
  else second.after(...lists.flatMap(each => Array.from(each.childNodes)))
  const [list, other] = [outermostList(first), outermostList(second)]
  removeLine(second, first)
  // The rest of the second list joins the first.
  if (list && other?.isConnected && other !== list) {
    list.append(...other.childNodes)
    other.remove()
  }
  // The lists below are neighbours now.
  if (list && !other)
    for (
      let next = list.nextElementSibling;
      next?.localName === list.localName;
      next = list.nextElementSibling
    ) {
      list.append(...next.childNodes)
      next.remove()
    }
  settleLine(words)
  caretBetween(...joinMarks(words, index))
}

/** Joins two equal marks side by side: a line may have been split inside one. Answers where they met. */
function joinMarks(words: Node, index: number): [holder: Node, index: number] {
  const [mark, next] = [words.childNodes[index - 1], words.childNodes[index]]
  const isOne =
    mark instanceof Element &&
    next instanceof Element &&
    mark.matches(MARK) &&
    mark.cloneNode().isEqualNode(next.cloneNode())
  if (!isOne) return [words, index]
  const middle = mark.childNodes.length
  mark.append(...next.childNodes)
  next.remove()
  return joinMarks(mark, middle)
}

/** Removes the lists and items around it, too, if empty. */
function removeLine(line: Element, kept: Element): void {
  const holder = line.parentElement!
  line.remove()
  if (
    holder.matches('li, ul, ol') &&
    !holder.contains(kept) &&
    !holder.querySelector('li') &&
    showsNothing(holder)
  )
    removeLine(holder, kept)
}

function caretBehindWords(line: HTMLElement): void {
  const words = wordsOf(line)
  const [index] = endOfWords(words)
  settleLine(words)
  caretBetween(words, index)
}

/** Where the words end: `next` may be a list inside the item. A break that only held the line open goes. */
function endOfWords(words: HTMLElement): [index: number, next: ChildNode | null] {
  const next = Array.from(words.childNodes).find(isList) ?? null
  const last = next ? next.previousSibling : words.lastChild
  if (last?.nodeName === 'BR') last.remove()
  return [next ? Array.from(words.childNodes).indexOf(next) : words.childNodes.length, next]
}

/** A plain space beside another, or at the end of a line, takes no room, and the next letter would take its place. */
function caretBetween(words: Node, index: number): void {
  const [before, after] = [words.childNodes[index - 1], words.childNodes[index]]
  if (before instanceof Text) before.data = before.data.replace(/ $/, '\u00a0')
  if (after instanceof Text) after.data = after.data.replace(/^ /, '\u00a0')
  placeCaret(words, index)
}

function outermostList(item: Element): Element | undefined {
  let list: Element | undefined
  for (let each: Element | null = item; each?.matches('li, ul, ol'); each = each.parentElement)
    if (isList(each)) list = each
  return list
}

/** Where the words of a line are: behind the box of a task, in the code of a listing. */
export const wordsOf = (line: HTMLElement): HTMLElement =>
  line.querySelector<HTMLElement>(line.matches('pre') ? ':scope > code' : ':scope > input + span') ?? line

export function endOf(range: Range): Range {
  const end = range.cloneRange()
  end.collapse(false)
  return end
}
