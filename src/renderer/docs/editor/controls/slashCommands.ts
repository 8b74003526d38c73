import {
  ArrowDown,
  ArrowUp,
  Code,
  Columns2,
  Copy,
  Heading1,
  Heading2,
  Heading3,
  List,
  ListOrdered,
  ListTodo,
  type LucideIcon,
  Minus,
  Pilcrow,
  Presentation,
  Table,
  TextQuote,
  Trash2,
} from 'lucide-react'
import type { BlockType } from '../../../../lib/docs/markdown/blocks'
import { writeCols } from '../../../../lib/docs/markdown/rawHtml'
import { writeTable } from '../../../../lib/docs/markdown/tables'
import { specialBlocks } from '../blocks/specialBlocks'
import { emptyBlockAt, replaceBlockWithMarkdown, turnBlockInto } from '../editing/blockKinds'
import { caretToStart, keepingCaret } from '../editing/caret'
import {
  deleteSlideAtNode,
  duplicateSlideAtNode,
  moveSlideAtNode,
  newSlideAfterNode,
} from '../editing/slides'

export interface SlashCommand {
  label: string
  icon: LucideIcon
  /** Other words that find it. */
  also?: string
  /** Typing this does the same. */
  hint?: string
  run: (block: HTMLElement, root: HTMLElement) => void
}

type Run = SlashCommand['run']

const turnInto =
  (type: BlockType): Run =>
  block =>
    turnBlockInto(block, type)

const insert =
  (markdown: string): Run =>
  block => {
    const added = replaceBlockWithMarkdown(emptyBlockAt(block), markdown)
    const field = added?.querySelector('th, [data-md-col] > *, [data-md-block-prompt]')
    if (field) caretToStart(field)
  }

const editSlide =
  (edit: typeof newSlideAfterNode): Run =>
  (block, root) => {
    const landing = edit(root, block)
    if (landing) caretToStart(landing)
  }

const moveSlide =
  (step: -1 | 1): Run =>
  (block, root) =>
    keepingCaret(() => moveSlideAtNode(root, block, step))

const commands = (): SlashCommand[] => [
  { label: 'Text', icon: Pilcrow, also: 'paragraph', run: turnInto('p') },
  { label: 'Heading 1', icon: Heading1, also: 'h1 title', hint: '#', run: turnInto('h1') },
  { label: 'Heading 2', icon: Heading2, also: 'h2', hint: '##', run: turnInto('h2') },
  { label: 'Heading 3', icon: Heading3, also: 'h3', hint: '###', run: turnInto('h3') },
  { label: 'Bulleted list', icon: List, hint: '-', run: turnInto('bullet') },
  { label: 'Numbered list', icon: ListOrdered, also: 'ordered', hint: '1.', run: turnInto('ordered') },
  { label: 'Task list', icon: ListTodo, also: 'todo checkbox', hint: '[ ]', run: turnInto('task') },
  { label: 'Quote', icon: TextQuote, hint: '>', run: turnInto('quote') },
  { label: 'Code', icon: Code, hint: '```', run: turnInto('code') },
  { label: 'Table', icon: Table, run: insert(writeTable([['', '', ''], [], []])) },
  { label: 'Columns', icon: Columns2, also: 'grid', run: insert(writeCols(['', ''])) },
  { label: 'Divider', icon: Minus, also: 'rule hr', run: insert('---') },
  ...Object.entries(specialBlocks).flatMap(([kind, { insert: entry }]) =>
    entry ? [{ ...entry, also: kind, run: insert(entry.markdown) }] : [],
  ),
  { label: 'New slide', icon: Presentation, run: editSlide(newSlideAfterNode) },
  { label: 'Duplicate slide', icon: Copy, run: editSlide(duplicateSlideAtNode) },
  { label: 'Move slide up', icon: ArrowUp, run: moveSlide(-1) },
  { label: 'Move slide down', icon: ArrowDown, run: moveSlide(1) },
  { label: 'Delete slide', icon: Trash2, run: editSlide(deleteSlideAtNode) },
]

/** Matches words that begin with the query. */
export function slashCommandsFor(query: string): SlashCommand[] {
  const wanted = query.toLowerCase()
  return commands().filter(({ label, also = '' }) =>
    `${label} ${label.replaceAll(' ', '')} ${also}`
      .toLowerCase()
      .split(' ')
      .some(word => word.startsWith(wanted)),
  )
}
