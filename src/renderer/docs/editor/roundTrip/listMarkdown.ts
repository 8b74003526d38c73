import { taskMarker } from '../../../../lib/docs/markdown/serializeMarkdownBlocks'
import { inlineLinesByBr } from './inlineMarkdown'

export const HARD_BREAK = '  \n'

export const isList = (node: Node | null): node is HTMLUListElement | HTMLOListElement =>
  node?.nodeName === 'UL' || node?.nodeName === 'OL'

export const checkBoxOf = (item: Element) =>
  item.querySelector<HTMLInputElement>(':scope > input[type="checkbox"]')

export const blanksOf = (node: Node): number | undefined =>
  node instanceof Element ? wholeNumber(node.getAttribute('data-md-blanks')) : undefined

/** The lines of a list. `convertOther` writes what editing has left in it beside its items. */
export function convertList(
  list: Element,
  convertOther: (node: Node) => string,
  prefix = '',
  depth = 0,
): string[] {
  const lines: string[] = []
  const addList = (nested: Element, indent: string) => {
    for (const line of convertList(nested, convertOther, indent, depth + 1)) lines.push(line)
  }
  const addBlanks = (above: Node) => {
    for (let count = blanksOf(above) ?? 0; count > 0; count--) lines.push('')
  }
  let number = wholeNumber(list.getAttribute('start')) ?? 1
  for (const item of list.childNodes) {
    if (!(item instanceof HTMLLIElement)) {
      if (isList(item)) addList(item, `${prefix}  `)
      else lines.push(...[convertOther(item)].filter(Boolean))
      continue
    }
    const { mdRaw: source, mdLead, mdDepth } = item.dataset
    const lead = mdLead !== undefined && mdDepth === String(depth) ? mdLead : prefix
    const box = checkBoxOf(item)
    const digits =
      source !== undefined
        ? /^\s*(\d+)\./.exec(source)?.[1]
        : !box && list.nodeName === 'OL' && String(number)
    const inner = lead + ' '.repeat(digits ? digits.length + 2 : 2)
    if (digits) number = Number(digits) + 1

    addBlanks(item)
    if (source !== undefined) lines.push(box ? withBox(source, box.checked) : source)
    else {
      const marker = box ? taskMarker(box.checked) : digits ? `${digits}.` : '-'
      lines.push(`${lead}${marker} ${listItemOwnLines(item).join(HARD_BREAK + inner)}`)
    }
    for (const child of item.children) {
      if (!isList(child)) continue
      addBlanks(child)
      addList(child, inner)
    }
  }
  return lines
}

/** An empty line would end the item. */
const listItemOwnLines = (item: Element) => inlineLinesByBr(item).filter(Boolean)

/** A box that is as it was keeps its letter, a capital one too. */
const withBox = (source: string, checked: boolean) =>
  source.replace(/^(\s*- \[)([ xX])/, (written, opening, mark) =>
    checked === (mark !== ' ') ? written : opening + (checked ? 'x' : ' '),
  )

const wholeNumber = (text: string | null) =>
  text && /^\d+$/.test(text) && Number.isSafeInteger(Number(text)) ? Number(text) : undefined
