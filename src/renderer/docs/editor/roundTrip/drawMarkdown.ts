import type { MarkdownBlock } from '../../../../lib/docs/markdown/blocks'
import { blocksToHtml } from '../../../../lib/docs/markdown/blocksToHtml'
import { parseMarkdownBlocks } from '../../../../lib/docs/markdown/parseMarkdownBlocks'
import { splitTableRow } from '../../../../lib/docs/markdown/tables'
import { isSafeLinkTarget, sanitizeRenderedHtml } from './sanitize'

export const drawMarkdown = (markdown: string): DocumentFragment => drawBlocks(parseMarkdownBlocks(markdown))

/**
 * Blocks as nodes that are safe to put into the page. The document's own HTML is parsed and sanitised block by block:
 * a stray tag in it can't swallow the blocks below, and the sanitiser never gets to alter a carried source.
 */
export function drawBlocks(blocks: MarkdownBlock[]): DocumentFragment {
  const template = document.createElement('template')
  template.innerHTML = blocksToHtml(blocks, () => '')
  const nodes = template.content
  for (const link of nodes.querySelectorAll('a')) {
    const href = link.getAttribute('href')!
    if (isSafeLinkTarget(href)) continue
    link.removeAttribute('href')
    link.dataset.mdHref = href
  }
  // The shell shows these from an address of its own, which must not get into the document.
  for (const picture of nodes.querySelectorAll<HTMLImageElement>('img[src^="file:"]'))
    picture.dataset.mdSrc = picture.getAttribute('src')!
  for (const wrapper of nodes.querySelectorAll<HTMLElement>('[data-md-table]')) alignColumns(wrapper)
  for (const holder of nodes.querySelectorAll<HTMLElement>('[data-md-html]:empty'))
    holder.append(sanitizeRenderedHtml(holder.dataset.mdBlockRaw!))
  return nodes
}

export function alignColumns(wrapper: HTMLElement): void {
  splitTableRow(wrapper.dataset.mdAlign ?? '').forEach((delimiter, column) => {
    if (!delimiter.endsWith(':')) return
    for (const row of wrapper.querySelectorAll('tr'))
      row.cells[column]?.setAttribute('align', delimiter.startsWith(':') ? 'center' : 'right')
  })
}
