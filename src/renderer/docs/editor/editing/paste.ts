import {
  isLinkAddress,
  linkTarget,
  postLinkToQuote,
  readsAsMarkdown,
} from '../../../../lib/docs/markdown/typedText'
import { drawMarkdown } from '../roundTrip/drawMarkdown'
import { elementToMarkdown } from '../roundTrip/elementToMarkdown'
import { isList } from '../roundTrip/listMarkdown'
import { sanitizeRenderedHtml } from '../roundTrip/sanitize'
import type { Surface } from '../surface'
import { emptyBlockAt, replaceBlockWithMarkdown } from './blockKinds'
import {
  blockAt,
  element,
  FIELD,
  HEADING,
  isAtEnd,
  isAtStart,
  isEmptyParagraph,
  lineAt,
  rangeAfter,
  rangeIn,
  revealCaret,
  showsNothing,
} from './caret'
import { MARKDOWN_TYPE } from './copy'
import { emptiedSelection } from './deletion'
import { insertListItems } from './lists'
import { insertInline, makeLink } from './marks'
import { insertPictureFile } from './pictures'
import { breakLine } from './typing'

const INLINE = 'span, a, strong, b, em, i, s, del, code'
const TEXT_BLOCK = `${HEADING}, p, div, blockquote, pre`
const BLOCK = `${TEXT_BLOCK}, ul, ol, li`
const STRUCTURE = `${HEADING}, ul, ol, a`
const CONTAINER =
  'section, article, header, footer, main, aside, nav, figure, figcaption, address, dl, dt, dd, details, summary'

interface Paste {
  root: HTMLElement
  range: Range
  text: string
  /** The clipboard's HTML, sanitised. */
  html: HTMLElement
  /** Empty when it comes from elsewhere. */
  ownMarkdown: string
  /** Where the selection starts. */
  line: HTMLElement | undefined
  block: HTMLElement | undefined
  /** The same block, when the caret stands in it and it is empty. */
  emptyBlock: HTMLElement | undefined
}

/** Undefined when the rule doesn't fit the paste. */
type Rule = (paste: Paste) => (() => unknown) | undefined

export function handleEditorPaste(event: ClipboardEvent, surface: Surface): void {
  const { root } = surface
  const clipboard = event.clipboardData
  if (!clipboard) return
  const range = rangeIn(root)
  const picture = Array.from(clipboard.files).find(file => file.type.startsWith('image/'))
  const text = clipboard.getData('text/plain').replace(/\r\n?/g, '\n')
  // Copied cells and words come with a picture of themselves, and a copied file with its name.
  if (picture && (!text.trim() || text.trim().endsWith(picture.name))) {
    event.preventDefault()
    if (range) insertPictureFile(surface, range.cloneRange(), picture)
    return
  }
  if (!range) return

  const block = blockAt(root, range.startContainer)
  const paste: Paste = {
    root,
    range,
    block,
    line: lineAt(root, range.startContainer),
    emptyBlock: range.collapsed && block?.isContentEditable && showsNothing(block) ? block : undefined,
    text,
    html: withFileLinks(clipboard.getData('text/html'), surface.host.documentPath),
    ownMarkdown: clipboard.getData(MARKDOWN_TYPE),
  }
  for (const rule of [
    intoCode,
    postLink,
    linkAddress,
    ownMarkdown,
    structuralHtml,
    markdownText,
    plainText,
  ]) {
    const change = rule(paste)
    if (!change) continue
    event.preventDefault()
    surface.edit(change)
    revealCaret(root)
    return
  }
}

/** Chats link files by their paths, and the browser copies such a link with an address of our own page. */
function withFileLinks(html: string, documentPath = ''): HTMLElement {
  const page = element('div', sanitizeRenderedHtml(html))
  for (const link of page.querySelectorAll(`a[href^="${location.origin}/"]`)) {
    const path = link.getAttribute('href')!.slice(location.origin.length)
    const topFolder = /^\/[^/]+\//.exec(path)?.[0]
    const isAbsolute = topFolder && documentPath.startsWith(topFolder)
    link.setAttribute('href', isAbsolute ? path : path.slice(1))
  }
  return page
}

/** Code and prompts take the characters as they are. */
const intoCode: Rule = ({ root, line, text }) => {
  if (line?.matches('[data-md-block-prompt]'))
    return () => document.execCommand('insertText', false, onOneLine(text))
  if (line?.matches('pre')) return () => insertInline(emptiedSelection(root)!, new Text(text))
}

const postLink: Rule = ({ emptyBlock, text }) => {
  const quote = emptyBlock && isEmptyParagraph(emptyBlock) && postLinkToQuote(text)
  if (quote) return () => replaceBlockWithMarkdown(emptyBlock, quote)
}

const linkAddress: Rule = ({ root, range, line, text }) => {
  if (isLinkAddress(text.trim()) && line === lineAt(root, range.endContainer) && (line || range.collapsed))
    return () => makeLink(range, text.trim())
}

const ownMarkdown: Rule = ({ root, line, ownMarkdown: text }) => {
  const { childElementCount, firstElementChild: first } = drawMarkdown(text)
  const isInline = childElementCount === 1 && first!.matches('p')
  const isInField = line?.matches(FIELD)
  if (!text || (isInField && !isInline)) return
  return () => {
    const caret = emptiedSelection(root)!
    const block = blockAt(root, caret.startContainer) ?? root.lastElementChild!
    if (isInline && (isInField || !showsNothing(block))) {
      const words = new DocumentFragment()
      words.append(...first!.childNodes)
      insertInline(caret, words)
    } else if (childElementCount === 1 && isList(first!) && line?.isConnected && line.matches('li'))
      insertListItems(line, caret, Array.from(first.children) as HTMLElement[])
    else if (block.matches('p')) replaceInParagraphs([block], caret, text)
    else replaceBlockWithMarkdown(emptyBlockAt(block), text)
  }
}

const structuralHtml: Rule = ({ root, range, html, block, emptyBlock }) => {
  if (!html.querySelector(STRUCTURE) && !Array.from(html.querySelectorAll('table')).some(isGrid)) return
  const paragraphs = emptyBlock ? [] : paragraphsBetween(block, blockAt(root, range.endContainer))
  if (!paragraphs) return
  for (const change of [withoutAttributes, withoutForeign, withoutWrappers, withLines]) change(html)
  const markdown = elementToMarkdown(element('div', html))
  if (!markdown) return
  return () =>
    emptyBlock
      ? replaceBlockWithMarkdown(emptyBlock, markdown)
      : replaceInParagraphs(paragraphs, range, markdown)
}

const markdownText: Rule = ({ emptyBlock, text }) => {
  if (emptyBlock && readsAsMarkdown(text)) return () => replaceBlockWithMarkdown(emptyBlock, text.trim())
}

/** The browser pastes a few words itself, marks and all. With more, it would add elements that can't be saved. */
const plainText: Rule = ({ root, line, text, html }) => {
  if (!text.includes('\n') && !html.querySelector(`:not(${INLINE})`)) return
  const words = text.replaceAll('\t', ' ')
  const paragraphs = line?.matches(`${FIELD}, ${HEADING}`)
    ? [onOneLine(words)]
    : words.trim().split(/\n\s*\n/)
  return () =>
    paragraphs.forEach((paragraph, index) => {
      if (index > 0) breakLine(root)
      const lines = new DocumentFragment()
      for (const each of paragraph.split('\n'))
        lines.append(...(lines.firstChild ? [element('br'), each] : [each]))
      insertInline(emptiedSelection(root)!, lines)
    })
}

/** Undefined when another kind of block is between. */
function paragraphsBetween(first: Element | undefined, last: Element | undefined): Element[] | undefined {
  const paragraphs: Element[] = []
  for (let block: Element | null | undefined = first; block?.matches('p'); block = block.nextElementSibling) {
    paragraphs.push(block)
    if (block === last) return paragraphs
  }
}

/** What stands before the selection and behind it stays, as paragraphs of their own. */
function replaceInParagraphs(paragraphs: Element[], selected: Range, markdown: string): void {
  const [first, last] = [paragraphs[0]!, paragraphs.at(-1)!]
  const range = selected.cloneRange()
  const keepsHead = !isAtStart(range, first)
  const tail = isAtEnd(range, last) ? [] : [element('p', rangeAfter(range, last).extractContents())]
  if (tail.length || !range.collapsed) {
    range.collapse(true)
    rangeAfter(range, first).deleteContents()
  }
  const placeholder = element('p')
  first.after(placeholder, ...tail)
  for (const paragraph of paragraphs.slice(keepsHead ? 1 : 0)) paragraph.remove()
  replaceBlockWithMarkdown(placeholder, markdown)
}

/** Pages are made of more than a document can hold. A picture of theirs would be fetched whenever the document is read. */
function withoutForeign(html: HTMLElement): void {
  for (const picture of html.querySelectorAll('img, svg')) picture.remove()
  // Some only name a place in their page.
  for (const link of html.querySelectorAll('a'))
    if (showsNothing(link) || !link.hasAttribute('href')) link.replaceWith(...link.childNodes)
    else link.setAttribute('href', linkTarget(link.getAttribute('href')!))
  for (const part of html.querySelectorAll(CONTAINER)) part.replaceWith(element('div', ...part.childNodes))
  for (const table of html.querySelectorAll('table')) {
    const place = element('div')
    table.replaceWith(place)
    if (table.caption) place.before(element('p', ...table.caption.childNodes))
    if (isGrid(table) && !place.closest('li')) {
      place.append(table)
      place.dataset.mdTable = ''
      place.dataset.mdAlign = `|${' --- |'.repeat(table.rows[0]!.cells.length)}`
    } else
      for (const { cells } of table.rows)
        for (const { childNodes } of cells) place.append(element('div', ...childNodes))
  }
}

/** Mails and some pages use tables for their layout. */
const isGrid = (table: HTMLTableElement): boolean =>
  table.rows.length > 1 &&
  table.rows[0]!.cells.length > 1 &&
  !table.querySelector(`table, ul, ol, pre, ${HEADING}`)

/**
 * Some programs copy whole blocks inside a mark, such as one "b" around a page, and some pages have a link around a heading
 * and its text. Read as text, they would be one line.
 */
function withoutWrappers(html: HTMLElement): void {
  for (const wrapper of html.querySelectorAll(INLINE)) {
    if (!wrapper.querySelector(BLOCK)) continue
    if (wrapper.matches('a')) linkWords(wrapper, wrapper.cloneNode() as Element)
    wrapper.replaceWith(...wrapper.childNodes)
  }
}

/** Puts a link of its own around the words of each block. */
function linkWords(holder: Element, link: Element): void {
  let words: Element | undefined
  for (const child of Array.from(holder.childNodes)) {
    if (child instanceof Element && (child.matches(BLOCK) || child.querySelector(BLOCK))) {
      linkWords(child, link)
      words = undefined
    } else if (words) words.append(child)
    else if (child.textContent?.trim()) {
      words = link.cloneNode() as Element
      child.replaceWith(words)
      words.append(child)
    }
  }
}

/** An item of a list and a cell hold one text each, so their blocks become lines of it. */
function withLines(html: HTMLElement): void {
  for (const block of html.querySelectorAll(`:is(li, th, td) :is(${TEXT_BLOCK})`)) {
    const lines = block.textContent.trim().split('\n')
    const words = block.matches('pre')
      ? lines.flatMap(line => [element('code', line), element('br')])
      : block.childNodes
    block.replaceWith(element('br'), ...words, element('br'))
  }
}

/** The line breaks of HTML source are mere spaces; in markdown they would part blocks. */
function withoutAttributes(html: HTMLElement): void {
  for (const each of [html, ...html.querySelectorAll('*')]) {
    const kept = each.matches('a') ? 'href' : each.matches('ol') && 'start'
    for (const name of each.getAttributeNames()) if (name !== kept) each.removeAttribute(name)
    for (const child of each.childNodes)
      if (child instanceof Text && !each.closest('pre')) child.data = child.data.replace(/\s+/g, ' ')
  }
}

const onOneLine = (text: string) => text.trim().replace(/\n+/g, ' ')
