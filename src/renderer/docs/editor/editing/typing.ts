/** The browser writes letters only. Blocks are made and ended here, since it would copy the source they carry. */
import { detectShortcutType } from '../../../../lib/docs/markdown/typedText'
import { storePrompt } from '../blocks/blockConfig'
import { listingText } from '../roundTrip/elementToMarkdown'
import { getText, withPlainSpaces } from '../roundTrip/inlineMarkdown'
import type { Surface } from '../surface'
import { convertBlockTo, splitTextBlock, unwritten } from './blockKinds'
import {
  blockAt,
  caretToEnd,
  element,
  emptyParagraph,
  FIELD,
  HEADING,
  isAtEnd,
  isEmptyParagraph,
  lineAt,
  placeCaret,
  rangeBefore,
  rangeIn,
  revealCaret,
  settleLine,
  showsNothing,
} from './caret'
import { deleteLines, deletionAtEdge, emptiedSelection, spansLines } from './deletion'
import { keepLineFeeds } from './lineFeeds'
import { breakListItem, makeItemTask } from './lists'
import { autoformatInlineCode, autoformatStrikethrough, markBefore } from './marks'
import { moveTableCell } from './tables'

type Change = () => void

/** Replaces the browser's handling of an input. Undefined leaves it to the browser. */
type Takeover = (() => void) | undefined

export function handleBeforeInput(event: InputEvent, surface: Surface): void {
  if (event.inputType.startsWith('insert')) makeRoom(surface)
  const instead = takeover(event, surface)
  if (instead) {
    event.preventDefault()
    instead()
    return
  }
  surface.gather()
  const range = rangeIn(surface.root)
  if (range && !event.isComposing) keepLineFeeds(surface.root, range)
}

/** Deletes selected lines, before something replaces them. */
export function makeRoom(surface: Surface): void {
  const range = rangeIn(surface.root)
  if (!range || !spansLines(surface.root, range)) return
  surface.gather()
  deleteLines(surface.root, range)
}

function takeover({ inputType, data }: InputEvent, surface: Surface): Takeover {
  const { root } = surface
  const range = rangeIn(root)
  const line = range && lineAt(root, range.startContainer)
  const caret = range?.collapsed ? range : undefined
  const asStep = (change: Change | undefined) =>
    change &&
    (() => {
      surface.edit(change)
      revealCaret(root)
    })
  const asTyping = (change: Change) => () => {
    surface.gather()
    change()
  }

  if (inputType === 'historyUndo') return surface.undo
  if (inputType === 'historyRedo') return surface.redo
  // Markdown has no underline, and no second line in a heading or a cell.
  if (inputType === 'formatUnderline') return () => {}
  if (
    inputType === 'insertParagraph' ||
    (inputType === 'insertLineBreak' && line?.matches(`${FIELD}, ${HEADING}`))
  ) {
    const staysInBlock = caret && line?.matches('pre, blockquote') && !leavesBlock(line, caret)
    return (staysInBlock ? asTyping : asStep)(() => breakLine(root))
  }
  if (inputType.startsWith('delete') && range && spansLines(root, range))
    return asStep(() => deleteLines(root, range))
  if (!caret || !line) return
  if (inputType.startsWith('delete'))
    return asStep(deletionAtEdge(root, line, caret, inputType.endsWith('Backward')))
  const mark = markBefore(caret)
  if (mark && data && inputType === 'insertText') return asTyping(() => writeBehind(mark, data))
}

function writeBehind(mark: Element, typed: string): void {
  // A plain space at the end of a line would take no room.
  const text = new Text(typed.replace(/ $/, '\u00a0'))
  mark.after(text)
  placeCaret(text, text.length)
}

export function handleInput(event: Event, surface: Surface): void {
  const { root } = surface
  if (!(event instanceof InputEvent)) return
  if (event.target instanceof HTMLElement && event.target.matches('[data-md-block-prompt]')) {
    storePrompt(event.target)
    return
  }
  if (event.isComposing) return
  if (!root.firstElementChild || root.firstElementChild.matches('br')) startParagraph(root)
  const range = rangeIn(root)
  const block = range && blockAt(root, range.startContainer)
  if (!range || !block) return
  removeStyles(block)
  if (/\p{L}/u.test(block.textContent)) unwritten.delete(block)

  if (event.inputType !== 'insertText' || !/[ `~]$/.test(event.data ?? '')) return
  const change =
    blockShortcut(root, block, range) ?? autoformatInlineCode(range) ?? autoformatStrikethrough(range)
  // A step of its own: one undo gives back the characters as typed.
  if (change) surface.edit(change)
}

/** Enter, in whatever the caret stands in. */
export function breakLine(root: HTMLElement): void {
  const caret = emptiedSelection(root)
  if (!caret) return
  const line = lineAt(root, caret.startContainer)
  if (!line) {
    const paragraph = emptyParagraph()
    caret.insertNode(paragraph)
    placeCaret(paragraph, 0)
  } else if (line instanceof HTMLTableCellElement) moveTableCell(line, false)
  else if (line.matches('li')) breakListItem(line, caret)
  else if (!line.matches('pre, blockquote, [data-md-block-prompt]')) splitTextBlock(line, caret)
  else if (line.matches('blockquote') && showsNothing(line)) convertBlockTo(line, 'p')
  else if (line.matches(FIELD) || leavesBlock(line, caret)) leaveBlock(blockAt(root, line)!)
  // Typing ``` has made the listing, so the Enter after it adds no line.
  else if (!line.matches('pre') || !showsNothing(line)) document.execCommand('insertLineBreak')
}

/** A listing or a quote ends with Enter on an empty last line. */
function leavesBlock(block: Element, caret: Range): boolean {
  if (block.matches('blockquote') && showsNothing(block)) return true
  return isAtEnd(caret, block) && listingText(rangeBefore(caret, block).cloneContents()).endsWith('\n')
}

function leaveBlock(block: Element): void {
  if (block.matches('pre, blockquote')) trimEnd(block)
  const next = block.nextElementSibling
  if (!next || !isEmptyParagraph(next)) block.after(emptyParagraph())
  placeCaret(block.nextElementSibling!, 0)
}

function trimEnd(block: Element): void {
  const line = block.querySelector('pre > code') ?? block
  for (
    let last = line.lastChild;
    last && !listingText(last).trim() && last.nodeName !== 'IMG';
    last = line.lastChild
  )
    last.remove()
  if (line.lastChild instanceof Text) line.lastChild.data = line.lastChild.data.trimEnd()
  if (!line.firstChild) line.append(element('br'))
}

function blockShortcut(root: HTMLElement, block: HTMLElement, caret: Range): Change | undefined {
  const line = lineAt(root, caret.startContainer)
  if (!line || line.matches(`${FIELD}, pre`) || line.querySelector('img')) return
  const typed = withPlainSpaces(block.textContent).trimStart()
  const type = detectShortcutType(typed)
  // A date goes on, or follows another mark: "24. 12.", "24. - 26. December", "- 24. December".
  if ((type === 'ordered' || type === 'bullet') && unwritten.has(block)) return
  if (type)
    return () => {
      const converted = convertBlockTo(block, type)
      // "12. " may also begin a date.
      if (type === 'ordered') converted.setAttribute('start', String(Number.parseInt(typed, 10)))
    }
  if (line.matches('li') && detectShortcutType(`${getText(line)} `) === 'task' && isAtEnd(caret, line))
    return () => makeItemTask(line)
}

/** After everything was deleted, the browser may write straight into the root. */
function startParagraph(root: HTMLElement): void {
  const paragraph = element('p', ...root.childNodes)
  settleLine(paragraph)
  root.append(paragraph)
  caretToEnd(paragraph)
}

/** Where blocks merge, the browser keeps their looks in styles, which the file would know nothing of. */
function removeStyles(block: HTMLElement): void {
  for (const styled of block.querySelectorAll<HTMLElement>('[style], font[face], font[color], font[size]'))
    if (styled.isContentEditable)
      for (const name of ['style', 'class', 'face', 'color', 'size']) styled.removeAttribute(name)
}
