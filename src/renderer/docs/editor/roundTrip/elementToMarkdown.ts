/** The way back from the page. An untouched block gives the source that it carries, an edited one what it shows. */
import { DEFAULT_FENCE, headingMarker } from '../../../../lib/docs/markdown/blocks'
import { withSpacesOf } from '../../../../lib/docs/markdown/likeBefore'
import { closesFence, fenceRunOf, isBlank, isIndentedCode } from '../../../../lib/docs/markdown/lineRules'
import { parseMarkdownBlocks } from '../../../../lib/docs/markdown/parseMarkdownBlocks'
import { parseColsHtml, writeCols } from '../../../../lib/docs/markdown/rawHtml'
import { fenced, quoteLines } from '../../../../lib/docs/markdown/serializeMarkdownBlocks'
import { rewriteCell } from '../../../../lib/docs/markdown/tables'
import { type BlockCache, type ConvertedBlock, currentCache } from './editWatch'
import { getText, imageMarkdown, inlineLinesByBr, withPlainSpaces } from './inlineMarkdown'
import { blanksOf, convertList, HARD_BREAK, joinLines, openingOf } from './listMarkdown'
import { sourceBefore } from './sourceBefore'

const BLOCK_TAG = /^(p|div|h[1-6]|ul|ol|pre|blockquote|hr)$/

export function elementToMarkdown(root: HTMLElement): string {
  const blocks = convertChildren(root)
  let text = ''
  blocks.forEach((block, index) => {
    const above = blocks[index - 1]
    const blanks = block.blanks ?? (above ? 1 : 0)
    const breaks = !above ? blanks : blanks === 0 && !standsUnder(above, block) ? 2 : blanks + 1
    text += '\n'.repeat(breaks) + block.text
    if (index < blocks.length - 1) text += block.closing ??= closingOf(block.text)
  })
  // A rule on the first line and another further down would be read as front matter.
  if (blocks[0]?.text === '---' && text.startsWith('---') && /\n[^\S\n]*---[^\S\n]*(\n|$)/.test(text))
    text = `\n${text}`
  return text && text + '\n'.repeat(Number(root.dataset.mdTrailingNewline ?? 0))
}

export function serializeBlock(node: Node, cache?: BlockCache): ConvertedBlock {
  const known = cache?.get(node)
  if (known) return known
  const block = { text: withoutFinalBreaks(convertNode(node)), blanks: blanksOf(node) }
  // A check box changes without a mutation record.
  if (!(node instanceof Element && node.querySelector('input'))) cache?.set(node, block)
  return block
}

function tableToMarkdown(wrapper: HTMLElement): string {
  const delimiters = wrapper.dataset.mdAlign!
  const [header, ...rows] = Array.from(wrapper.querySelectorAll('tr'), row =>
    Array.from(row.cells, (cell, column) => {
      const empty = column === 0 ? `${/^\s*/.exec(delimiters)![0]}|   |` : '   |'
      return cell.dataset.mdRaw ?? rewriteCell(sourceBefore(cell) || empty, column, getText(cell))
    }).join(''),
  )
  return [header, delimiters, ...rows].join('\n')
}

/** A blank line would end the grid. Blocks that would run together without one are parted by a line break. */
function colsToMarkdown(wrapper: HTMLElement): string {
  const columns = Array.from(wrapper.querySelectorAll(':scope > [data-md-col]'), column =>
    convertChildren(column)
      .map((block, index, blocks) => {
        const above = blocks[index - 1]
        return (!above ? '' : standsUnder(above, block) ? '\n' : HARD_BREAK) + block.text
      })
      .join('')
      .split('\n')
      .filter(line => !isBlank(line))
      .join('\n')
      .trim(),
  )
  const [markdown, source] = [writeCols(columns), wrapper.dataset.mdColsRaw!]
  return markdown === writeCols(parseColsHtml(source)!) ? source : markdown
}

/** Includes the line breaks that are elements. */
export function listingText(node: Node): string {
  if (node instanceof Text) return node.data
  return node.nodeName === 'BR' ? '\n' : Array.from(node.childNodes, listingText).join('')
}

function convertChildren(parent: Element): ConvertedBlock[] {
  const cache = currentCache(parent)
  return Array.from(parent.childNodes, node => serializeBlock(node, cache)).filter(block => block.text)
}

/** A block that stood right under a heading may have a paragraph above it by now, and would become part of that. */
function standsUnder(above: ConvertedBlock, block: ConvertedBlock): boolean {
  if (block.standsUnder === above) return true
  const count = (text: string) => parseMarkdownBlocks(text).length
  const stands =
    above.text === '---' || count(`${above.text}\n${block.text}`) === count(above.text) + count(block.text)
  if (stands) block.standsUnder = above
  return stands
}

/** A fence or comment that is left open would take along whatever stands below it. */
function closingOf(text: string): string {
  if (!/^\s*(```|~~~|<!--)/m.test(text)) return ''
  const { type, text: shown, raw, fence, fenceIndent = '' } = parseMarkdownBlocks(text).at(-1)!
  if (type === 'comment') return shown.includes('-->') ? '' : ' -->'
  const isOpen = fence && raw && !raw.split('\n').some((line, index) => index > 0 && closesFence(line, fence))
  return isOpen ? `\n${fenceIndent}${fence}` : ''
}

function convertNode(node: Node): string {
  if (node instanceof Text) return withPlainSpaces(node.data).trim()
  if (!(node instanceof HTMLElement)) return ''
  const carried = (name: string) => node.getAttribute(`data-md-${name}`)
  if (carried('table') !== null) return tableToMarkdown(node)
  if (carried('cols-raw') !== null) return colsToMarkdown(node)
  if (carried('block-raw') !== null) return carried('block-source-raw') || carried('block-raw')!

  const name = node.localName
  if (name === 'ul' || name === 'ol') return convertList(node, convertNode).join('\n')
  if (name !== 'pre' && holdsBlocks(node)) return convertContainer(node)
  const source = carried('raw')
  const rendered = carried('rendered')
  if (source !== null && (rendered === null || rendered === node.textContent)) return source

  const before = sourceBefore(node)
  if (/^h[1-6]$/.test(name)) return convertHeading(node)
  switch (name) {
    case 'blockquote':
      return withSpacesOf(before, quoteLines(inlineLinesByBr(node).join('\n').split('\n')))
    case 'hr':
      return '---'
    case 'pre':
      return node.matches('[data-md-frontmatter], [data-md-comment]')
        ? node.textContent
        : convertListing(node)
    case 'img':
      return imageMarkdown(node)
    default: {
      const indent = openingOf(node) ?? ''
      const text = joinLines(inlineLinesByBr(node), indent).trim()
      return text && withSpacesOf(before, indent + text)
    }
  }
}

function holdsBlocks(element: Element): boolean {
  for (let child = element.firstElementChild; child; child = child.nextElementSibling)
    if (BLOCK_TAG.test(child.localName)) return true
  return false
}

/** Editing and pasting can leave blocks inside a text block. Each is written, and so is the text between them. */
function convertContainer(element: HTMLElement): string {
  const parts: Node[] = []
  let run: Element | undefined
  for (const child of element.childNodes) {
    if (child instanceof Element && BLOCK_TAG.test(child.localName)) {
      parts.push(child)
      run = undefined
      continue
    }
    if (!run) {
      run = document.createElement(
        parts.length === 0 && /^h\d$/.test(element.localName) ? element.localName : 'p',
      )
      parts.push(run)
    }
    run.append(child.cloneNode(true))
  }
  const text = parts.map(convertNode).filter(Boolean).join('\n\n')
  return element.localName === 'blockquote' ? quoteLines(text.split('\n')) : text
}

/** An underlined heading stays so, unless its new words would read as something else. */
function convertHeading(heading: HTMLElement): string {
  const type = heading.localName
  const before = sourceBefore(heading)
  const text = getText(heading)
  const underlined = [text, ...before.split('\n').slice(1)].join('\n')
  const [block] = parseMarkdownBlocks(underlined)
  const isUnderlined = block!.type === type && block!.raw === underlined
  return withSpacesOf(before, isUnderlined ? underlined : `${headingMarker(type)} ${text}`)
}

function convertListing(listing: HTMLElement): string {
  const { mdLang: lang, mdFence = DEFAULT_FENCE, mdFenceIndent: fenceIndent = '' } = listing.dataset
  const shown = listingText(listing)
  const [opening = '', ...body] = sourceBefore(listing).split('\n')
  const breaks = Math.min(finalBreaks(shown), finalBreaks(body.slice(0, -1).join('\n')))
  const text = withoutFinalBreaks(shown) + '\n'.repeat(breaks)
  if (isIndentedCode(opening) && !fenceRunOf(opening)) {
    const indented = text.replace(/^(?=.*\S)/gm, /^ {4}|\t/.exec(opening)![0])
    // Some indented code would read as a list or a table all the same.
    if (parseMarkdownBlocks(indented).every(({ type, fence }) => type === 'code' && !fence)) return indented
  }
  // In a list item, a new line without the fence's indent would end the item and the listing with it.
  const known = new Set(body)
  const lines = text
    .split('\n')
    .map(line => (isBlank(line) || known.has(line) ? line : line.replace(/^\s*/, deeper(fenceIndent))))
  let fence = mdFence
  while (lines.some(line => closesFence(line, fence))) fence += fence[0]
  // The fence may hold blanks, as in "``` js".
  const withoutBlanks = (line: string) => line.replace(/\s/g, '')
  return fenced({ text: lines.join('\n'), fence, lang, fenceIndent }).replace(/.*/, line =>
    withoutBlanks(line) === withoutBlanks(opening) ? opening : line,
  )
}

const deeper = (indent: string) => (own: string) => (own.startsWith(indent) ? own : indent)

const finalBreaks = (text: string) => text.slice(text.trimEnd().length).split('\n').length - 1

function withoutFinalBreaks(text: string): string {
  const lastLineEnd = text.indexOf('\n', text.trimEnd().length)
  return lastLineEnd < 0 ? text : text.slice(0, lastLineEnd)
}
