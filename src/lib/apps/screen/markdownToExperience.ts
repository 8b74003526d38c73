/** Turns a markdown document into a screen: its text as in the editor, its data fences as live blocks. */
import type { AppExperience } from '../../../types'
import type { MarkdownBlock } from '../../docs/markdown/blocks'
import { blocksToHtml } from '../../docs/markdown/blocksToHtml'
import { parseMarkdownBlocks } from '../../docs/markdown/parseMarkdownBlocks'
import { DATA_FENCES, embedBlockToRawBlock } from './embedBlocks'
import { normalizeExperience } from './normalizeExperience'
import { readBlocks } from './readBlocks'

/** Only the editor needs these attributes, which would use up most of the reader's limit in a long document. */
const EDITOR_ATTRIBUTE = / data-md-[\w-]+="[^"]*"/g

export const markdownToExperience = (markdown = ''): AppExperience | null =>
  normalizeExperience({ entry: markdownToRawBlocks(markdown) })

export function markdownToRawBlocks(markdown: string): unknown[] {
  const blocks: unknown[] = []
  const prose: MarkdownBlock[] = []
  const flush = () => {
    const html = blocksToHtml(prose.splice(0)).replace(EDITOR_ATTRIBUTE, '')
    blocks.push(...readBlocks(html).blocks)
  }
  for (const block of parseMarkdownBlocks(markdown)) {
    const kind = block.type === 'code' ? (block.lang ?? '').toLowerCase() : ''
    if (DATA_FENCES.has(kind)) {
      flush()
      blocks.push(embedBlockToRawBlock(kind, block.text))
    } else prose.push(block)
  }
  flush()
  return blocks.filter(Boolean)
}
