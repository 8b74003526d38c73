/**
 * A document as a flat list of blocks. Each has the form in which it is shown and, only where writing that form would
 * not give the source back, the source itself. Blank lines are no blocks: the next block counts them.
 */
export type HeadingType = `h${1 | 2 | 3 | 4 | 5 | 6}`
export type ListType = 'bullet' | 'ordered' | 'task'
export type BlockType =
  HeadingType | ListType | 'p' | 'quote' | 'code' | 'table' | 'divider' | 'html' | 'comment' | 'frontmatter'

export interface MarkdownBlock {
  /** Fresh at every parse; never written. */
  id: string
  type: BlockType
  text: string
  /** The exact source lines, where `text` and the fields below wouldn't give them back. */
  raw?: string
  /** The empty lines above it, where they differ from `defaultBlanks`. */
  blanksBefore?: number
  /** On every block of a CRLF document. */
  eol?: string

  /** A list item's nesting level. */
  indent?: number
  /** A list item's exact leading white space. */
  rawIndent?: string
  marker?: string
  num?: number
  checked?: boolean

  /** A fence's whole info string. */
  lang?: string
  fence?: string
  fenceIndent?: string
}

export const DEFAULT_FENCE = '```'

export const isListBlock = (block: Pick<MarkdownBlock, 'type'> | undefined): boolean =>
  block?.type === 'bullet' || block?.type === 'ordered' || block?.type === 'task'

export const defaultBlanks = (previous: MarkdownBlock | undefined, block: MarkdownBlock): number =>
  !previous || (isListBlock(previous) && isListBlock(block)) ? 0 : 1

export const headingOfLevel = (level: number) => `h${level}` as HeadingType
export const headingMarker = (type: string): string => '#'.repeat(Number(type[1]))

export const BYTE_ORDER_MARK = /^\ufeff/

/** False for mixed line endings. */
export const usesCrlf = (text: string): boolean => text.includes('\r\n') && !/(?<!\r)\n/.test(text)
