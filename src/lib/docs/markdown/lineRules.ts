/** What a line opens. A line may be megabytes long, so every pattern here is anchored and reads it once. */

const HTML_BLOCK_TAGS = new Set(
  `div details summary section article aside figure figcaption header footer nav main dialog fieldset form table
   video audio iframe canvas svg picture`.split(/\s+/),
)

export const isBlank = (line: string): boolean => line.trim() === ''
export const opensComment = (line: string): boolean => line.trimStart().startsWith('<!--')
export const isQuoteLine = (line: string): boolean => line.startsWith('> ') || line.trim() === '>'
export const isIndentedCode = (line: string): boolean => /^( {4}|\t)/.test(line) && !isBlank(line)
export const isThematicBreak = (line: string): boolean => /^(---+|\*\*\*+|___+)$/.test(line.trim())
export const isSetextUnderline = (line = ''): boolean => /^(=+|-+)$/.test(line.trim())

export const fenceRunOf = (line: string): string | undefined => /^(```+|~~~+)/.exec(line.trimStart())?.[0]
export const headingLevelOf = (line: string): number => /^(#{1,6}) /.exec(line)?.[1]?.length ?? 0

export const leadingTagOf = (text: string): string | undefined =>
  /^<\/?([a-z][a-z\d-]*)(?=[\s/>]|$)/i.exec(text.trimStart())?.[1]?.toLowerCase()

export const opensHtml = (line: string): boolean => HTML_BLOCK_TAGS.has(leadingTagOf(line) ?? '')

export const opensTable = (line: string, next = ''): boolean =>
  line.includes('|') && next.includes('-') && !/[^|:\s-]/.test(next)

export function closesFence(line: string, fence: string): boolean {
  const trimmed = line.trim()
  return trimmed.startsWith(fence) && /^(`+|~+)$/.test(trimmed)
}

export type LineContext = 'paragraph' | 'quote' | 'list'

/** Whether a line belongs to the paragraph, quote or list item above it. */
export function isLazyContinuation(line: string, next: string | undefined, context: LineContext): boolean {
  if (startsNewBlockLine(line, next, context !== 'list')) return false
  return context !== 'paragraph' || !isSetextUnderline(next)
}

function startsNewBlockLine(line: string, next: string | undefined, inProse: boolean): boolean {
  if (isBlank(line)) return true
  if (inProse && /^( {4}| {0,3}\t)/.test(line)) return false
  const number = /^\s*(\d+)\. /.exec(line)?.[1]
  return (
    opensComment(line) ||
    opensHtml(line) ||
    fenceRunOf(line) !== undefined ||
    opensTable(line, next) ||
    headingLevelOf(line) > 0 ||
    /^\s*[-*+] /.test(line) ||
    // A wrapped sentence may well begin a line with "1984. ".
    (number !== undefined && (!inProse || Number(number) === 1)) ||
    isQuoteLine(line) ||
    isThematicBreak(line)
  )
}
