import { blockBody } from '../blocks/blockConfig'
import { drawMarkdown } from '../roundTrip/drawMarkdown'
import { elementToMarkdown } from '../roundTrip/elementToMarkdown'
import { withPlainSpaces } from '../roundTrip/inlineMarkdown'
import { dropLocalAddresses } from '../roundTrip/sanitize'
import { dropSource } from '../roundTrip/sourceBefore'
import type { Surface } from '../surface'
import { element, elementAt, isAtStart, lineAt, MARK, rangeIn } from './caret'
import { emptiedSelection, endOf, withoutCutBlocks } from './deletion'

/** On the clipboard beside the plain text, when that came from an editor like this one. */
export const MARKDOWN_TYPE = 'text/markdown'

/** What belongs to the editor, and not to a reader. */
const HIDDEN = '[data-md-comment], [data-md-frontmatter]'
const ATTRIBUTES = ['href', 'src', 'alt', 'align', 'start', 'type', 'checked']

/**
 * What has more than plain words travels as markdown: as HTML, tables, pictures and links to files would not survive the
 * way back. The HTML is for other programs. The browser's own has the colours of the window, and the whole source of a
 * heading or a listing.
 */
export function handleEditorCopy(event: ClipboardEvent, surface: Surface): void {
  const { root } = surface
  const range = rangeIn(root)
  if (!range || range.collapsed || !event.clipboardData) return
  if (!elementAt(range.commonAncestorContainer).isContentEditable) return

  const line = lineAt(root, range.startContainer)
  const isInLine = line && line === lineAt(root, range.endContainer)
  const content = isInLine ? copiedWords(line, range) : copiedBlocks(root, range)
  event.preventDefault()
  for (const [type, text] of Object.entries(content)) event.clipboardData.setData(type, text)
  if (event.type === 'cut') surface.edit(() => emptiedSelection(root))
}

function copiedWords(line: HTMLElement, range: Range) {
  const words = wordsIn(line, range)
  const isMarked = !line.matches('pre') && words.querySelector(`${MARK}, img`)
  return {
    'text/plain': withPlainSpaces(String(getSelection())),
    [MARKDOWN_TYPE]: isMarked ? elementToMarkdown(element('div', element('p', words))) : '',
    'text/html': htmlOf(element('div', words)),
  }
}

function copiedBlocks(root: HTMLElement, range: Range) {
  const copied = withoutCutBlocks(root, range)
  // Three clicks select a line up to the start of the next.
  const last = lineAt(root, copied.endContainer)
  if (last && isAtStart(endOf(copied), last)) copied.setEndBefore(last)
  const holder = elementAt(range.commonAncestorContainer)
  let copy: Node = copied.cloneContents()
  if (holder.matches('ul, ol')) copy = element(holder.matches('ol') ? 'ol' : 'ul', copy)
  const scratch = element('div', copy)
  // A block cut at either end still carries the source of the whole.
  for (const edge of ['firstElementChild', 'lastElementChild'] as const)
    for (let cut = scratch[edge]; cut; cut = cut[edge])
      if (cut instanceof HTMLElement && cut.dataset.mdRendered === undefined) dropSource(cut)

  const markdown = elementToMarkdown(scratch).replace(/^\n+|\n+#+ $/g, '')
  return { 'text/plain': markdown, [MARKDOWN_TYPE]: markdown, 'text/html': htmlOf(drawn(markdown, root)) }
}

/** The selected part of a line, with the link and the marks that go on around it. */
function wordsIn(line: HTMLElement, range: Range): HTMLElement {
  const words = element(line.matches('pre') ? 'pre' : 'span', range.cloneContents())
  for (let at = elementAt(range.commonAncestorContainer); at !== line; at = at.parentElement!) {
    const mark = at.cloneNode() as HTMLElement
    mark.append(...words.childNodes)
    words.append(mark)
  }
  return words
}

/** For readers in other programs, which don't know the document's folder. */
function drawn(markdown: string, shown: HTMLElement): HTMLElement {
  const page = element('div', drawMarkdown(markdown))
  for (const hidden of page.querySelectorAll(HIDDEN)) hidden.remove()
  for (const card of page.querySelectorAll<HTMLElement>('[data-md-block]'))
    card.replaceWith(element('pre', blockBody(card)))
  const pictures = Array.from(shown.querySelectorAll('img'))
  for (const copied of page.querySelectorAll('img')) {
    const picture = pictures.find(({ dataset }) => dataset.mdSrc === copied.getAttribute('src'))
    if (picture) copied.src = picture.src
  }
  return page
}

function htmlOf(page: HTMLElement): string {
  for (const each of page.querySelectorAll('*'))
    for (const name of each.getAttributeNames()) if (!ATTRIBUTES.includes(name)) each.removeAttribute(name)
  dropLocalAddresses(page)
  return page.innerHTML
}
