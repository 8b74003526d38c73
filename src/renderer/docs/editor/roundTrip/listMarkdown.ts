/** A list as markdown: every item as it is written, and a new or moved one like its neighbours. */
import { withSpacesOf } from '../../../../lib/docs/markdown/likeBefore'
import { inlineLinesByBr } from './inlineMarkdown'
import { sourceBefore } from './sourceBefore'

/** Between two lines of one block. */
export const HARD_BREAK = '  \n'

export const isList = (node: Node | null): node is HTMLUListElement | HTMLOListElement =>
  node?.nodeName === 'UL' || node?.nodeName === 'OL'

const isItem = (node: Node): node is HTMLLIElement => node.nodeName === 'LI'

export const checkBoxOf = (item: Element) =>
  item.querySelector<HTMLInputElement>(':scope > input[type="checkbox"]')

export const blanksOf = (node: Node): number | undefined =>
  node instanceof Element ? wholeNumber(node.getAttribute('data-md-blanks')) : undefined

/** What stands before the words of an item, such as "  1. ", or of a paragraph, which may belong to an item above it. */
export function openingOf(block: HTMLElement): string | undefined {
  const { localName, dataset } = block
  const source = dataset.mdRaw ?? sourceBefore(block)
  if (localName === 'li') return /^\s*(?:[-*+]|\d+\.) +/.exec(source)?.[0]
  if (localName === 'p') return /^\s+/.exec(source)?.[0]
}

/** The lines of a list. `convertOther` writes what editing has left in it beside its items. */
export function convertList(
  list: HTMLElement,
  convertOther: (node: Node) => string,
  prefix = '',
  depth = 0,
): string[] {
  const lines: string[] = []
  const addBlanks = (count = 0) => lines.push(...Array<string>(count).fill(''))
  const addList = (nested: HTMLElement, indent: string) => {
    addBlanks(blanksOf(nested))
    for (const line of convertList(nested, convertOther, indent, depth + 1)) lines.push(line)
  }

  const items = Array.from(list.childNodes).filter(isItem)
  const openings = openingsIn(list, items, prefix, depth)
  const sibling = items.slice(1).find(openingOf)
  let at = 0
  for (const node of list.childNodes) {
    if (!isItem(node)) {
      if (isList(node)) addList(node, `${prefix}  `)
      else lines.push(...[convertOther(node)].filter(Boolean))
      continue
    }
    const opening = openings[at]!
    if (at > 0) addBlanks(blanksOf(openingOf(node) ? node : (sibling ?? node)))
    lines.push(itemSource(node, opening))
    for (const child of node.children) if (isList(child)) addList(child, innerIndent(opening))
    at++
  }
  return lines
}

/** An item that is new, or has come from another depth or another kind of list, begins like those around it. */
function openingsIn(list: HTMLElement, items: HTMLElement[], prefix: string, depth: number): string[] {
  const isOrdered = list.nodeName === 'OL'
  const written = items.map(item => {
    const opening = openingOf(item)
    return opening && (/\d/.test(opening) === isOrdered || checkBoxOf(item)) ? opening : undefined
  })
  const own = written.map((opening, index) =>
    Number(items[index]!.dataset.mdDepth ?? 0) === depth ? opening : undefined,
  )
  const [first, second] = own.filter(opening => opening !== undefined)
  // Some lists number every item alike, and leave the counting to whoever shows them.
  const step = first && second && numberOf(first) === numberOf(second) ? 0 : 1
  const start = wholeNumber(list.getAttribute('start')) ?? 1
  let last = first ?? prefix + (written.find(Boolean)?.trimStart() ?? (isOrdered ? '1. ' : '- '))
  return own.map((opening, index) => {
    if (opening) last = opening
    else if (index > 0) last = withNumber(last, (numberOf(last) ?? 0) + step)
    // The first number decides, so it must be the one that the page shows.
    if (index === 0 && numberOf(last) !== undefined) last = withNumber(last, start)
    return checkBoxOf(items[index]!) ? `${indentOf(last)}- ` : last
  })
}

function itemSource(item: HTMLElement, opening: string): string {
  const box = checkBoxOf(item)
  const written = openingOf(item) ?? opening
  // An empty line would end the item.
  const words = () => joinLines(inlineLinesByBr(item).filter(Boolean), innerIndent(written))
  const source =
    item.dataset.mdRaw ?? withSpacesOf(sourceBefore(item), written + (box ? '[ ] ' : '') + words())
  const placed = withOpening(source, written, opening)
  return box ? withBox(placed, box.checked) : placed
}

/** With breaks between them. A line without an indent gets this one. */
export const joinLines = (lines: string[], indent: string): string =>
  lines.map((line, index) => (index === 0 || /^\s/.test(line) ? line : indent + line)).join(HARD_BREAK)

function withOpening(source: string, written: string, opening: string): string {
  if (written === opening) return source
  const [from, to] = [innerIndent(written), innerIndent(opening)]
  const [first, ...more] = source.slice(written.length).split('\n')
  const rest = more.map(line => to + (line.startsWith(from) ? line.slice(from.length) : line.trimStart()))
  return [opening + first, ...rest].join('\n')
}

/** An unchanged box keeps its letter, such as a capital X. */
const withBox = (source: string, checked: boolean) =>
  source.replace(/^(\s*- \[)([ xX])/, (written, opening, mark) =>
    checked === (mark !== ' ') ? written : opening + (checked ? 'x' : ' '),
  )

const indentOf = (opening: string) => /^\s*/.exec(opening)![0]

/** Where the second line of an item begins, and a list inside it. */
const innerIndent = (opening: string) => indentOf(opening) + opening.trimStart().replace(/./g, ' ')

const numberOf = (opening: string) => wholeNumber(/\d+/.exec(opening)?.[0] ?? null)
const withNumber = (opening: string, number: number) =>
  numberOf(opening) === number ? opening : opening.replace(/\d+/, String(number))

const wholeNumber = (text: string | null) =>
  text && /^\d+$/.test(text) && Number.isSafeInteger(Number(text)) ? Number(text) : undefined
