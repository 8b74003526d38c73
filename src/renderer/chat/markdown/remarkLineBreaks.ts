import type { Nodes } from 'mdast'

/** Agents write `<br>` where markdown has no line break, as in a table's cell. No other markup is taken over. */
export const remarkLineBreaks = () => breakLines

function breakLines(node: Nodes): void {
  if (!('children' in node)) return
  for (const [place, child] of node.children.entries()) {
    if (child.type === 'html' && /^<br\s*\/?>$/i.test(child.value))
      (node.children as Nodes[])[place] = { type: 'break' }
    else breakLines(child)
  }
}
