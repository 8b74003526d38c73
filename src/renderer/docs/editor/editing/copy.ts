import { blockBody } from '../blocks/blockConfig'
import { drawMarkdown } from '../roundTrip/drawMarkdown'
import { elementToMarkdown } from '../roundTrip/elementToMarkdown'
import { dropSource } from '../roundTrip/sourceBefore'
import type { Surface } from '../surface'
import { element, isAtStart, lineAt, rangeIn } from './caret'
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
  const line = lineAt(root, range.startContainer)
  if (line && line === lineAt(root, range.endContainer)) return
  const holder = range.commonAncestorContainer
  if (!(holder instanceof HTMLElement && holder.isContentEditable)) return

  const copied = withoutCutBlocks(root, range)
  // Three clicks select a line up to the start of the next.
  const last = lineAt(root, copied.endContainer)
  if (last && isAtStart(endOf(copied), last)) copied.setEndBefore(last)
  let copy: Node = copied.cloneContents()
  if (holder.matches('ul, ol')) copy = element(holder.matches('ol') ? 'ol' : 'ul', copy)
  const scratch = element('div', copy)
  // The first and the last may be cut, and their source is that of the whole.
  for (const edge of ['firstElementChild', 'lastElementChild'] as const)
    for (let cut = scratch[edge]; cut; cut = cut[edge])
      if (cut instanceof HTMLElement && cut.dataset.mdRendered === undefined) dropSource(cut)

  const markdown = elementToMarkdown(scratch).replace(/^\n+|\n+#+ $/g, '')
  event.preventDefault()
  for (const type of ['text/plain', MARKDOWN_TYPE]) event.clipboardData.setData(type, markdown)
  event.clipboardData.setData('text/html', htmlOf(markdown, root))
  if (event.type === 'cut') surface.edit(() => emptiedSelection(root))
}

function htmlOf(markdown: string, shown: HTMLElement): string {
  const page = element('div', drawMarkdown(markdown))
  for (const hidden of page.querySelectorAll(HIDDEN)) hidden.remove()
  for (const card of page.querySelectorAll<HTMLElement>('[data-md-block]'))
    card.replaceWith(element('pre', blockBody(card)))
  // Other programs don't know the document's folder.
  const pictures = Array.from(shown.querySelectorAll('img'))
  for (const copied of page.querySelectorAll('img')) {
    const picture = pictures.find(({ dataset }) => dataset.mdSrc === copied.getAttribute('src'))
    if (picture) copied.src = picture.src
  }
  for (const each of page.querySelectorAll('*'))
    for (const name of each.getAttributeNames()) if (!ATTRIBUTES.includes(name)) each.removeAttribute(name)
  return page.innerHTML
}
