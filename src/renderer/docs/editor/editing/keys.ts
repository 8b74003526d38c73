import { machine } from '../../../ui/machine'
import type { Surface } from '../surface'
import {
  blockAtCaret,
  caretAfter,
  caretToEnd,
  caretToStart,
  elementAt,
  isAtEnd,
  keepingCaret,
  lineAt,
  rangeIn,
  revealCaret,
} from './caret'
import { besideLine, deleteLines, isClosed, spansLines, wordsOf } from './deletion'
import { indentListItem, outdentListItem } from './lists'
import { promptForLink } from './marks'
import { duplicateBlock, moveBlock } from './moveBlocks'
import { moveSlideAtNode } from './slides'
import { moveTableCell, moveTableRow } from './tables'

/** False leaves the key to the browser and the window. */
type Command = (surface: Surface, range: Range) => unknown

/** "Mod" is Command on a Mac and Control elsewhere. */
const COMMANDS: Record<string, Command> = {
  'Mod+z': surface => surface.undo(),
  'Mod+Shift+z': surface => surface.redo(),
  'Mod+y': surface => surface.redo(),
  'Mod+a': selectAll,
  'Mod+b': surface => toggleMark(surface, 'bold'),
  'Mod+i': surface => toggleMark(surface, 'italic'),
  'Mod+Shift+x': surface => toggleMark(surface, 'strikeThrough'),
  'Mod+k': (surface, range) => !range.collapsed && promptForLink(surface),
  'Mod+d': surface => changeBlock(surface, duplicateBlock),
  'Alt+ArrowUp': surface => changeBlock(surface, block => moveBlock(block, -1)),
  'Alt+ArrowDown': surface => changeBlock(surface, block => moveBlock(block, 1)),
  'Alt+Shift+ArrowUp': surface => moveSlide(surface, -1),
  'Alt+Shift+ArrowDown': surface => moveSlide(surface, 1),
  Backspace: deleteSelectedLines,
  Delete: deleteSelectedLines,
  Tab: (surface, range) => tab(surface, range, false),
  'Shift+Tab': (surface, range) => tab(surface, range, true),
  Escape: ({ host }) => host.leaveText(),
  ArrowUp: (surface, range) => moveByLine(surface, range, -1),
  ArrowDown: (surface, range) => moveByLine(surface, range, 1),
  ArrowRight: leaveMark,
}

export function handleEditorKey(event: KeyboardEvent, surface: Surface): void {
  const command = COMMANDS[chordOf(event)]
  const range = command && rangeIn(surface.root)
  if (!command || !range || event.defaultPrevented || event.isComposing) return
  if (command(surface, range) === false) return
  event.preventDefault()
  event.stopPropagation()
}

export function toggleMark(surface: Surface, mark: 'bold' | 'italic' | 'strikeThrough'): void {
  const range = rangeIn(surface.root)
  if (range && !elementAt(range.startContainer).closest('pre')) surface.edit(() => document.execCommand(mark))
}

export function chordOf({ key, metaKey, ctrlKey, altKey, shiftKey }: KeyboardEvent): string {
  // On a Mac, Control with a letter moves the caret or deletes.
  const [mod, other] = machine.platform === 'darwin' ? [metaKey, ctrlKey] : [ctrlKey, metaKey]
  const name = key.length === 1 ? key.toLowerCase() : key
  return [other && 'Other', mod && 'Mod', altKey && 'Alt', shiftKey && 'Shift', name]
    .filter(Boolean)
    .join('+')
}

function changeBlock(surface: Surface, change: (block: HTMLElement) => void): void {
  const block = blockAtCaret(surface.root)
  if (block) surface.edit(() => keepingCaret(() => change(block)))
  revealCaret(surface.root)
}

const moveSlide = (surface: Surface, step: -1 | 1) =>
  changeBlock(surface, block => moveSlideAtNode(surface.root, block, step))

/** The browser does nothing where the selection begins with a block that can't be written in. */
function deleteSelectedLines(surface: Surface, range: Range): boolean {
  if (!spansLines(surface.root, range)) return false
  surface.edit(() => deleteLines(surface.root, range))
  revealCaret(surface.root)
  return true
}

/** Tab never goes to the browser, which would focus some control in the document. */
function tab(surface: Surface, range: Range, backwards: boolean): void {
  const line = lineAt(surface.root, range.startContainer)
  if (line instanceof HTMLTableCellElement) surface.edit(() => moveTableCell(line, backwards))
  else if (line?.matches('li')) surface.edit(() => (backwards ? outdentListItem(line) : indentListItem(line)))
  else if (line?.matches('pre') && !backwards)
    surface.edit(() => document.execCommand('insertText', false, '  '))
  else surface.host.tell('Tab stays in the text. Escape leaves it.')
}

/**
 * Each cell is editable by itself, and the browser keeps the caret inside. Beside a block that can't be written in, it may
 * find no line of the document any more, and put the caret outside.
 */
function moveByLine({ root }: Surface, range: Range, step: -1 | 1): boolean {
  const line = lineAt(root, range.startContainer)
  const isCell = line instanceof HTMLTableCellElement
  const beside = line && !isCell && besideLine(root, line, step < 0)
  if (!range.collapsed || !(isCell || (beside && isClosed(beside)))) return false
  const lineTop = () => rangeIn(root)?.getClientRects()[0]?.top
  const before = lineTop()
  getSelection()?.modify('move', step < 0 ? 'backward' : 'forward', 'line')
  if (isCell) {
    if (before === undefined || lineTop() === before) moveTableRow(line, step)
  } else if (!rangeIn(root)) {
    let next = beside || undefined
    while (next && isClosed(next)) next = besideLine(root, next, step < 0)
    if (!next || step < 0) caretToEnd(wordsOf(next ?? line!))
    else caretToStart(next)
  }
  revealCaret(root)
  return true
}

/** At the end of a line there is no letter behind the mark to step to. */
function leaveMark({ root }: Surface, range: Range): boolean {
  const mark = elementAt(range.startContainer).closest('code[data-md-inline], del')
  const line = mark && lineAt(root, mark)
  if (!mark || !line || !range.collapsed || !isAtEnd(range, line)) return false
  caretAfter(mark)
  return true
}

/** The second press, with everything selected, is the host's. */
function selectAll({ root, host }: Surface, range: Range): boolean {
  if (document.activeElement !== root) return false
  const blocks = Array.from(root.children).filter(
    block => block.textContent.trim() && !block.matches('[data-md-frontmatter]'),
  )
  const text = blocks.map(block => block.textContent).join('')
  if (host.onSelectAllInSource && !range.collapsed && range.toString().trim() === text.trim()) {
    host.onSelectAllInSource()
    return true
  }
  // Where the first block can't be written in, the browser selects nothing.
  if (!root.firstElementChild || !isClosed(root.firstElementChild as HTMLElement) || !blocks[0]) return false
  const all = new Range()
  all.selectNodeContents(root)
  all.setStartBefore(blocks[0])
  getSelection()!.setBaseAndExtent(root, all.startOffset, root, all.endOffset)
  return true
}
