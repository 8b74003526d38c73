import type { MarkdownBlock } from './blocks'
import { parseMarkdownBlocks } from './parseMarkdownBlocks'
import { serializeMarkdownBlocks } from './serializeMarkdownBlocks'

/** A slide ends wherever the editor shows a rule. Front matter and empty slides are left out. */
export function splitIntoSlides(value: string): string[] {
  const slides: MarkdownBlock[][] = [[]]
  for (const block of parseMarkdownBlocks(value)) {
    if (block.type === 'divider') slides.push([])
    else if (block.type !== 'frontmatter') slides.at(-1)!.push(block)
  }
  return slides.map(blocks => serializeMarkdownBlocks(blocks).trim()).filter(Boolean)
}
