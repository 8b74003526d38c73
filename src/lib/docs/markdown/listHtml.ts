import { isListBlock, type MarkdownBlock } from './blocks'
import { renderProseLines } from './inlineHtml'
import { ATOMIC, type Attributes, orBreak, tag } from './markup'
import { blockSource } from './serializeMarkdownBlocks'

/** The list that begins at `start`, with nested lists. `end` is the index of the first block after it. */
export function renderList(
  blocks: MarkdownBlock[],
  start: number,
  blanks: number | undefined,
  depth = 0,
): { html: string; end: number } {
  const first = blocks[start]!
  const level = first.indent ?? 0
  const levelAt = (index: number) => (isListBlock(blocks[index]) ? (blocks[index]!.indent ?? 0) : -1)
  let items = ''
  let at = start
  while (levelAt(at) === level && blocks[at]!.type === first.type) {
    const item = blocks[at++]!
    let nested = ''
    while (levelAt(at) > level) {
      const list = renderList(blocks, at, blocks[at]!.blanksBefore, depth + 1)
      nested += list.html
      at = list.end
    }
    items += renderListItem(item, nested, {
      'data-md-blanks': item !== first && item.blanksBefore,
      'data-md-depth': depth || undefined,
    })
  }
  const attributes = {
    'data-md-blanks': blanks,
    'data-md-tasks': first.type === 'task',
    start: first.type === 'ordered' && first.num !== 1 && first.num,
  }
  return { html: tag(first.type === 'ordered' ? 'ol' : 'ul', attributes, items), end: at }
}

function renderListItem(item: MarkdownBlock, nested: string, attributes: Attributes): string {
  const source = blockSource(item)
  const content = orBreak(renderProseLines([item.text, ...source.split('\n').slice(1)]))
  const carried = { 'data-md-raw': source, ...attributes }
  if (item.type !== 'task') return tag('li', carried, content + nested)
  const box = tag('input', { type: 'checkbox', 'data-md-task': true, ...ATOMIC, checked: item.checked })
  return tag('li', { 'data-md-task-item': true, ...carried }, `${box}<span> ${content}</span>${nested}`)
}
