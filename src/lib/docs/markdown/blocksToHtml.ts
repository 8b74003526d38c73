/**
 * Blocks as the HTML of the editor. What an element's look doesn't tell (its source, the blank lines above it, its
 * fence) it carries in `data-md-` attributes, from which the page writes the document back.
 */
import { DEFAULT_FENCE, isListBlock, type MarkdownBlock } from './blocks'
import { renderEmbedBlock } from './embedCard'
import { isEmbeddableCodeBlock } from './embeds'
import { inlineMdToHtml, renderProseLines } from './inlineHtml'
import { renderList } from './listHtml'
import { ATOMIC, EDITABLE, escapeHtml, inlineHtmlToText, orBreak, tag } from './markup'
import { parseMarkdownBlocks } from './parseMarkdownBlocks'
import { isBalancedHtml, parseColsHtml } from './rawHtml'
import { blockSource } from './serializeMarkdownBlocks'
import { renderTableHtml, tableLines } from './tables'

/** What to show for the document's own HTML. */
type DrawRaw = (source: string) => string

/** Everything is escaped but the document's own HTML. Neither that nor link targets are checked here. */
export function blocksToHtml(blocks: MarkdownBlock[], drawRaw: DrawRaw = source => source): string {
  let html = ''
  for (let at = 0; at < blocks.length; ) {
    const block = blocks[at]!
    if (isListBlock(block)) {
      // Without a count, a blank line would come between lists of two kinds.
      const list = renderList(blocks, at, block.blanksBefore ?? (isListBlock(blocks[at - 1]) ? 0 : undefined))
      html += list.html
      at = list.end
    } else {
      html += withBlanks(renderBlock(block, drawRaw), block.blanksBefore)
      at++
    }
  }
  return html || '<p><br></p>'
}

const withBlanks = (html: string, count: number | undefined) =>
  count === undefined ? html : html.replace(/^<\w+/, `$& data-md-blanks="${count}"`)

function renderBlock(block: MarkdownBlock, drawRaw: DrawRaw): string {
  const { type, text, raw } = block
  switch (type) {
    case 'quote':
      return tag(
        'blockquote',
        { 'data-md-raw': blockSource(block) },
        orBreak(text.split('\n').map(inlineMdToHtml).join('<br>')),
      )
    case 'code':
      return isEmbeddableCodeBlock(block) ? renderEmbedBlock(block) : renderListing(block)
    case 'divider':
      return tag('hr', { 'data-md-hr': true, 'data-md-raw': raw, ...ATOMIC })
    case 'frontmatter':
      return tag('pre', { 'data-md-frontmatter': true, ...ATOMIC }, escapeHtml(text))
    case 'comment':
      return tag('pre', { 'data-md-comment': true, ...ATOMIC }, escapeHtml(text))
    case 'table':
      return tag(
        'div',
        { 'data-md-table': text, 'data-md-align': tableLines(text)[1] ?? '', ...ATOMIC },
        renderTableHtml(text),
      )
    case 'html':
      return renderRawHtml(text, drawRaw)
    default: {
      const html = renderProseLines(text.split('\n'))
      const source = { 'data-md-raw': blockSource(block), 'data-md-rendered': inlineHtmlToText(html) }
      return tag(type, source, orBreak(html))
    }
  }
}

function renderListing(block: MarkdownBlock): string {
  const { text, lang, fence, fenceIndent } = block
  const attributes = {
    'data-md-raw': blockSource(block),
    'data-md-lang': lang || undefined,
    'data-md-fence': fence !== DEFAULT_FENCE && fence,
    'data-md-fence-indent': fenceIndent,
  }
  return tag('pre', attributes, tag('code', {}, escapeHtml(text)))
}

function renderRawHtml(source: string, drawRaw: DrawRaw): string {
  const columns = parseColsHtml(source)?.map(column =>
    tag('div', { 'data-md-col': true, ...EDITABLE }, blocksToHtml(parseMarkdownBlocks(column), drawRaw)),
  )
  if (columns)
    return tag('div', { 'data-md-cols': true, 'data-md-cols-raw': source, ...ATOMIC }, columns.join(''))
  const content = isBalancedHtml(source) ? drawRaw(source) : escapeHtml(source)
  return tag('div', { 'data-md-html': true, 'data-md-block-raw': source, ...ATOMIC }, content)
}
