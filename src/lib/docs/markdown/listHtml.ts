import { isListBlock, type MarkdownBlock } from './blocks'
import { inlineMdToHtml, renderProseLines } from './inlineHtml'
import { ATOMIC, type Attributes, orBreak, tag } from './markup'

/**
 * The list that begins at a block, with what is nested in it, and the index of the first block after it.
 * `prefix` is the indent that its items would be written with; an item that has another one carries it.
 */
export function renderList(
  blocks: MarkdownBlock[],
  start: number,
  blanks: number | undefined,
  prefix = '',
  depth = 0,
): { html: string; end: number } {
  const first = blocks[start]!
  const level = first.indent ?? 0
  const levelAt = (index: number) => (isListBlock(blocks[index]) ? (blocks[index]!.indent ?? 0) : -1)
  const isOrdered = first.type === 'ordered'
  let number = Math.max(first.num ?? 1, 0)
  let items = ''
  let at = start
  while (levelAt(at) === level && blocks[at]!.type === first.type) {
    const item = blocks[at++]!
    if (item.raw !== undefined && item.num) number = item.num
    const lead = item.rawIndent === prefix ? undefined : item.rawIndent
    const contentWidth = isOrdered ? String(number++).length + 2 : 2
    let nested = ''
    while (levelAt(at) > level) {
      const inner = (lead ?? prefix) + ' '.repeat(contentWidth)
      const list = renderList(blocks, at, blocks[at]!.blanksBefore, inner, depth + 1)
      nested += list.html
      at = list.end
    }
    items += renderListItem(item, nested, {
      'data-md-raw': item.raw,
      'data-md-blanks': item !== first && item.blanksBefore,
      'data-md-lead': lead,
      'data-md-depth': lead !== undefined && depth,
    })
  }
  const attributes = {
    'data-md-blanks': blanks,
    'data-md-tasks': first.type === 'task',
    start: isOrdered && first.num !== 1 && first.num,
  }
  return { html: tag(isOrdered ? 'ol' : 'ul', attributes, items), end: at }
}

function renderListItem(
  { type, text, raw, checked }: MarkdownBlock,
  nested: string,
  carried: Attributes,
): string {
  const content = orBreak(raw ? renderProseLines([text, ...raw.split('\n').slice(1)]) : inlineMdToHtml(text))
  if (type !== 'task') return tag('li', carried, content + nested)
  const box = tag('input', { type: 'checkbox', 'data-md-task': true, ...ATOMIC, checked })
  return tag('li', { 'data-md-task-item': true, ...carried }, `${box}<span> ${content}</span>${nested}`)
}
