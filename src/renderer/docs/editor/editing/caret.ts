/** Where the caret is, and how to put it somewhere else. */

/** What the caret writes in: a text block, a list item, a cell or the prompt of a card. */
const LINE = 'p, div, h1, h2, h3, h4, h5, h6, li, blockquote, pre, th, td, [data-md-block-prompt]'

export const FIELD = 'th, td, [data-md-block-prompt]'
export const HEADING = 'h1, h2, h3, h4, h5, h6'
export const MARK = 'a, b, strong, i, em, del, s, strike, code'

/** The selection, when all of it lies in the root. */
export function rangeIn(root: Node): Range | undefined {
  const selection = getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined
  return range && root.contains(range.commonAncestorContainer) ? range : undefined
}

export const elementAt = (node: Node): HTMLElement =>
  node instanceof HTMLElement ? node : (node.parentElement as HTMLElement)

export function lineAt(root: HTMLElement, node: Node): HTMLElement | undefined {
  const line = elementAt(node).closest<HTMLElement>(LINE)
  return line && line !== root && !line.matches('[data-md-col]') ? line : undefined
}

/** The block that holds a node: a child of the root or, in a grid, of a column. */
export function blockAt(root: HTMLElement, node: Node): HTMLElement | undefined {
  if (node === root) return root.childElementCount === 1 ? (root.firstElementChild as HTMLElement) : undefined
  for (let block: HTMLElement | null = elementAt(node); block && block !== root; block = block.parentElement)
    if (block.parentElement === root || block.parentElement?.matches('[data-md-col]')) return block
}

export function blockAtCaret(root: HTMLElement): HTMLElement | undefined {
  const range = rangeIn(root)
  return range && blockAt(root, range.startContainer)
}

/** Nothing but white space and line breaks. */
export const showsNothing = (node: Element | DocumentFragment): boolean =>
  !node.textContent.trim() && !node.querySelector('img')

export const isEmptyParagraph = (block: Element): boolean =>
  block.matches('p, div:not([contenteditable])') && showsNothing(block)

export function rangeBefore(caret: Range, line: Node): Range {
  const range = caret.cloneRange()
  range.collapse(true)
  range.setStart(line, 0)
  return range
}

export function rangeAfter(caret: Range, line: Node): Range {
  const range = caret.cloneRange()
  range.collapse(false)
  range.setEnd(line, line.childNodes.length)
  return range
}

export function isAtStart(caret: Range, line: Node): boolean {
  const before = rangeBefore(caret, line).cloneContents()
  return showsNothing(before) && !before.querySelector('br')
}

/** Lists nested in an item don't count. */
export function isAtEnd(caret: Range, line: Node): boolean {
  const after = rangeAfter(caret, line).cloneContents()
  for (const list of after.querySelectorAll('ul, ol')) list.remove()
  return showsNothing(after)
}

/** Cells and columns are editable by themselves, so the focus goes along. */
export function placeCaret(node: Node, offset: number): void {
  const editable = elementAt(node).closest<HTMLElement>('[contenteditable="true"]')
  // Focus first, as it also restores the old selection.
  if (editable !== document.activeElement) editable?.focus({ preventScroll: true })
  getSelection()?.collapse(node, offset)
}

export function caretToStart(block: Element): void {
  const line = block.matches('li')
    ? block
    : (block.querySelector('li, pre > code, [contenteditable="true"]') ?? block)
  placeCaret(line.querySelector(':scope > input + span') ?? line, 0)
}

export function caretToEnd(line: Element): void {
  placeCaret(line, line.childNodes.length - (line.lastChild?.nodeName === 'BR' ? 1 : 0))
}

export function caretAfter(node: ChildNode): void {
  const range = new Range()
  range.setStartAfter(node)
  placeCaret(range.startContainer, range.startOffset)
}

/** Moving an element takes the caret out of it. This puts it back. */
export function keepingCaret<Result>(move: () => Result): Result {
  const { anchorNode, anchorOffset } = getSelection()!
  const result = move()
  if (anchorNode?.isConnected) placeCaret(anchorNode, Math.min(anchorOffset, lengthOf(anchorNode)))
  return result
}

export const lengthOf = (node: Node): number => (node instanceof Text ? node.length : node.childNodes.length)

/** The browser scrolls only to a caret it moved itself. */
export function revealCaret(root: HTMLElement): void {
  const range = rangeIn(root)
  if (range) lineAt(root, range.endContainer)?.scrollIntoView({ block: 'nearest' })
}

export function element<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  ...children: (Node | string)[]
) {
  const made = document.createElement(name)
  made.append(...children)
  return made
}

export const emptyParagraph = () => element('p', element('br'))

/** Clears away the marks that a split has emptied, and leaves the caret a line to stand in. */
export function settleLine(line: Element): void {
  for (const mark of line.querySelectorAll(MARK))
    if (!mark.textContent && !mark.querySelector('img')) mark.remove()
  if (showsNothing(line) && !line.querySelector('br')) line.append(element('br'))
}
