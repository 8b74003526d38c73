import { DEFAULT_FENCE, defaultBlanks, headingMarker, type MarkdownBlock } from './blocks'

/** The final line break of a document is the caller's to add. */
export function serializeMarkdownBlocks(blocks: MarkdownBlock[]): string {
  let text = ''
  blocks.forEach((block, index) => {
    const previous = blocks[index - 1]
    const blanks = block.blanksBefore ?? defaultBlanks(previous, block)
    text += '\n'.repeat(previous ? blanks + 1 : blanks) + blockSource(block)
  })
  const eol = blocks.find(block => block.eol)?.eol
  return eol ? text.replaceAll('\n', eol) : text
}

/** The lines of one block, with line feeds between them. */
export function blockSource(block: MarkdownBlock): string {
  const { type, text, raw } = block
  const indent = block.rawIndent ?? '  '.repeat(block.indent ?? 0)
  switch (type) {
    case 'p':
    case 'table':
    case 'html':
    case 'comment':
    case 'frontmatter':
      return text
    case 'bullet':
      return raw ?? `${indent}${block.marker ?? '-'} ${text}`
    case 'ordered':
      return raw ?? `${indent}${block.num ?? 1}. ${text}`
    case 'task':
      return raw ?? `${indent}${taskMarker(block.checked)} ${text}`
    case 'quote':
      return raw ?? quoteLines(text.split('\n'))
    case 'code':
      return raw ?? fenced(block)
    case 'divider':
      return raw ?? '---'
    default:
      return raw ?? `${headingMarker(type)} ${text}`
  }
}

const taskMarker = (checked = false): string => (checked ? '- [x]' : '- [ ]')

export const quoteLines = (lines: string[]): string =>
  lines.map(line => (line ? `> ${line}` : '>')).join('\n')

export const fenced = ({
  text,
  lang = '',
  fence = DEFAULT_FENCE,
  fenceIndent = '',
}: Pick<MarkdownBlock, 'text' | 'lang' | 'fence' | 'fenceIndent'>): string =>
  `${fenceIndent}${fence}${lang}\n${text}\n${fenceIndent}${fence}`
