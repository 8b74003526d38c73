import type { Nodes } from 'mdast'

/**
 * In a chat a new line is meant as one, where markdown would run the lines together. Agents also write `<br>` where
 * markdown has no line break, as in a table's cell. No other markup is taken over.
 */
export const remarkLineBreaks = () => breakLines

function breakLines(node: Nodes): void {
  if (!('children' in node)) return
  const parent: { children: Nodes[] } = node
  parent.children = parent.children.flatMap((child, index, all): Nodes[] => {
    if (isBreakTag(child)) return [{ type: 'break' }]
    if (child.type === 'text')
      return linesOf(isBreakTag(all[index - 1]) ? child.value.trimStart() : child.value)
    breakLines(child)
    return [child]
  })
}

const isBreakTag = (node?: Nodes) => node?.type === 'html' && /^<br\s*\/?>$/i.test(node.value)

const linesOf = (text: string): Nodes[] =>
  text
    .split(/\r?\n/)
    .flatMap((value): Nodes[] => [{ type: 'break' }, { type: 'text', value }])
    .slice(1)
