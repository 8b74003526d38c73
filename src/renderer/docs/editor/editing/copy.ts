import { blockBody } from '../blocks/blockConfig'
import { drawMarkdown } from '../roundTrip/drawMarkdown'
import { elementToMarkdown } from '../roundTrip/elementToMarkdown'
import { dropSource } from '../roundTrip/sourceBefore'
import type { Surface } from '../surface'
import { element, HEADING, isAtStart, lineAt, rangeIn } from './caret'
import { emptiedSelection, endOf, withoutCutBlocks } from './deletion'

/** On the clipboard beside the plain text, when that came from an editor like this one. */
export const MARKDOWN_TYPE = 'text/markdown'

/** What belongs to the editor, and not to a reader. */
const HIDDEN = '[data-md-comment], [data-md-frontmatter]'
const ATTRIBUTES = ['href', 'src', 'alt', 'align', 'start', 'type', 'checked']

/**
 * Several blocks travel as markdown: as HTML, tables and cards among them would not survive the way back. The HTML is for
 * other programs.
 */
export function handleEditorCopy(event: ClipboardEvent, surface: Surface): void {
  const { root } = surface
  const range = rangeIn(root)
  if (!range || range.collapsed || !event.clipboardData) return

  function put(content: Record<string, string>): void {
    event.preventDefault()
    for (const type in content) event.clipboardData!.setData(type, content[type]!)
    if (event.type === 'cut') surface.edit(() => emptiedSelection(root))
  }

  const line = lineAt(root, range.startContainer)
  if (line && line === lineAt(root, range.endContainer)) {
    // The browser would copy the whole element, with unselected words in the source that it carries.
    if (line.matches(`pre, ${HEADING}`)) {
      const words = element(line.matches('pre') ? 'pre' : 'span', range.cloneContents())
      put({ 'text/plain': String(getSelection()), 'text/html': htmlOf(element('div', words)) })
    }
    return
  }
  const holder = range.commonAncestorContainer
  if (!(holder instanceof HTMLElement && holder.isContentEditable)) return

  const copied = withoutCutBlocks(root, range)
  // Three clicks select a line up to the start of the next.
  const last = lineAt(root, copied.endContainer)
  if (last && isAtStart(endOf(copied), last)) copied.setEndBefore(last)
  let copy: Node = copied.cloneContents()
  if (holder.matches('ul, ol')) copy = element(holder.matches('ol') ? 'ol' : 'ul', copy)
  const scratch = element('div', copy)
  // A block cut at either end still carries the source of the whole.
  for (const edge of ['firstElementChild', 'lastElementChild'] as const)
    for (let cut = scratch[edge]; cut; cut = cut[edge])
      if (cut instanceof HTMLElement && cut.dataset.mdRendered === undefined) dropSource(cut)

  const markdown = elementToMarkdown(scratch).replace(/^\n+|\n+#+ $/g, '')
  put({ 'text/plain': markdown, [MARKDOWN_TYPE]: markdown, 'text/html': htmlOf(drawn(markdown, root)) })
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
  return page.innerHTML
}
