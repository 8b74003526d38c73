import { escapeRegExp } from '../../../lib/base/text/escapeRegExp'
import { MARK } from '../editor/editing/caret'

const CONTROLS = 'button, select, style, script'
const WITHIN_A_LINE = `${MARK}, span, mark, sub, sup, u`

/** Every place of these words in what the element shows, also where a part of them is bold or a link. */
export function findWords(root: Element, words: string): StaticRange[] {
  const wanted = words.trim().split(/\s+/).map(escapeRegExp).join('\\s+')
  if (!wanted) return []
  const { text, pieces } = textOf(root)
  let at = 0
  /** Positions have to rise. */
  const placeOf = (position: number) => {
    while (pieces[at + 1] && pieces[at + 1]!.start < position) at++
    return [pieces[at]!.node, position - pieces[at]!.start] as const
  }
  return Array.from(text.matchAll(new RegExp(wanted, 'giu')), ({ index, 0: { length } }) => {
    // One further, or a match at the beginning of a piece would start at the end of the piece before it.
    const [startContainer, next] = placeOf(index + 1)
    const [endContainer, endOffset] = placeOf(index + length)
    return new StaticRange({ startContainer, startOffset: next - 1, endContainer, endOffset })
  })
}

/** The text in one piece, with a line feed between any two lines. */
function textOf(root: Element) {
  const pieces: { node: Text; start: number }[] = []
  let [text, line]: [string, Element | null] = ['', null]
  const nodes = document.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT, node =>
    node instanceof Element && node.matches(CONTROLS) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT,
  )
  while (nodes.nextNode()) {
    const node = nodes.currentNode
    if (node.nodeName === 'BR') text += '\n'
    if (!(node instanceof Text) || !node.data) continue
    const its = node.parentElement!.closest(`:not(${WITHIN_A_LINE})`)
    if (its !== line) text += '\n'
    line = its
    pieces.push({ node, start: text.length })
    text += node.data
  }
  return { text, pieces }
}
