import type { Nodes } from 'mdast'

/** A file on this computer, where markdown ends an address at the first blank. */
const FILE_LINK = /(!?)\[([^[\]\n]*)\]\(((?:file:\/\/)?\/(?:(?!\]\()[^<>\n])*?\.[a-z\d]+)\)/gi

/** Agents write a path as it is, also one with a blank in a folder's name. It is a link all the same. */
export const remarkFileLinks = () => linkFiles

function linkFiles(node: Nodes): void {
  if (!('children' in node) || node.type === 'link') return
  const parent: { children: Nodes[] } = node
  parent.children = parent.children.flatMap((child): Nodes[] => {
    if (child.type === 'text') return withLinks(child.value)
    linkFiles(child)
    return [child]
  })
}

function withLinks(text: string): Nodes[] {
  const nodes: Nodes[] = []
  let end = 0
  for (const { 0: whole, 1: mark, 2: label = '', 3: url = '', index } of text.matchAll(FILE_LINK)) {
    nodes.push(
      { type: 'text', value: text.slice(end, index) },
      mark
        ? { type: 'image', url, alt: label }
        : { type: 'link', url, children: [{ type: 'text', value: label }] },
    )
    end = index + whole.length
  }
  return [...nodes, { type: 'text', value: text.slice(end) }]
}
