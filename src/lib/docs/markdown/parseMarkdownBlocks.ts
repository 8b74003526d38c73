import { BYTE_ORDER_MARK, defaultBlanks, headingOfLevel, type MarkdownBlock, usesCrlf } from './blocks'
import {
  closesFence,
  fenceRunOf,
  headingLevelOf,
  isBlank,
  isIndentedCode,
  isLazyContinuation,
  isQuoteLine,
  isSetextUnderline,
  isThematicBreak,
  type LineContext,
  opensComment,
  opensHtml,
  opensTable,
} from './lineRules'
import { blockSource } from './serializeMarkdownBlocks'

/**
 * Any text gives at least one block. An unclosed fence or comment runs to the end of the document. `likeBefore` gives
 * back what no block holds: a byte-order mark, mixed line endings, white space on blank lines.
 */
export function parseMarkdownBlocks(value: string): MarkdownBlock[] {
  const lines = value.replace(BYTE_ORDER_MARK, '').split(/\r?\n/)
  const blocks: MarkdownBlock[] = []
  let previousEnd = 0
  for (let at = 0; at < lines.length; at++) {
    if (isBlank(lines[at]!)) continue
    const { end, ...fields } = readBlock(lines, at)
    const block: MarkdownBlock = { id: freshId(), ...fields }
    const source = join(lines, at, end)
    if (blockSource(block) !== source) block.raw = source
    const blanks = at - previousEnd
    if (blanks !== defaultBlanks(blocks.at(-1), block)) block.blanksBefore = blanks
    blocks.push(block)
    previousEnd = end
    at = end - 1
  }
  if (blocks.length === 0) blocks.push({ id: freshId(), type: 'p', text: '' })
  if (usesCrlf(value)) for (const block of blocks) block.eol = '\r\n'
  return blocks
}

/** A block, and the index of the first line after it. */
type Found = Omit<MarkdownBlock, 'id'> & { end: number }
type Reader = (line: string, lines: string[], at: number) => Found | undefined

const frontMatter: Reader = (line, lines, at) => {
  if (at !== 0 || line.trim() !== '---') return
  const close = skipWhile(lines, 1, next => next.trim() !== '---')
  if (close < lines.length) return verbatim('frontmatter', lines, at, close + 1)
}

const comment: Reader = (line, lines, at) => {
  if (opensComment(line))
    return verbatim('comment', lines, at, skipWhile(lines, at, next => !next.includes('-->')) + 1)
}

const html: Reader = (line, lines, at) => {
  if (!opensHtml(line)) return
  const end = skipWhile(lines, at, next => !isBlank(next))
  return verbatim('html', lines, at, end)
}

const fencedCode: Reader = (line, lines, at) => {
  const fence = fenceRunOf(line)
  if (!fence) return
  const fenceIndent = /^[ \t]*/.exec(line)![0]
  const close = skipWhile(lines, at + 1, next => !closesFence(next, fence))
  return {
    type: 'code',
    text: join(lines, at + 1, close),
    lang: line.trim().slice(fence.length).trim(),
    fence,
    ...(fenceIndent && { fenceIndent }),
    end: close + 1,
  }
}

const table: Reader = (line, lines, at) => {
  if (!opensTable(line, lines[at + 1])) return
  const end = skipWhile(lines, at + 2, next => next.includes('|'))
  return verbatim('table', lines, at, end)
}

const heading: Reader = (line, _lines, at) => {
  const level = headingLevelOf(line)
  if (level) return { type: headingOfLevel(level), text: line.slice(level + 1), end: at + 1 }
}

const listItem: Reader = (line, lines, at) => {
  const match = /^(\s*)(?:- \[([ xX])\]|([-*+])|(\d+)\.) /.exec(line)
  if (!match) return
  const [opening, rawIndent = '', box, marker, number] = match
  return {
    ...(box
      ? { type: 'task', checked: box !== ' ' }
      : marker
        ? { type: 'bullet', marker }
        : { type: 'ordered', num: Number(number) }),
    text: line.slice(opening.length),
    indent: Math.floor(rawIndent.replaceAll('\t', '  ').length / 2),
    ...(rawIndent && { rawIndent }),
    end: skipContinuations(lines, at, 'list'),
  }
}

const quote: Reader = (line, lines, at) => {
  if (!isQuoteLine(line)) return
  const unquote = (quoted: string) => quoted.replace(/^> ?/, '')
  const end = skipWhile(
    lines,
    at + 1,
    (next, index) =>
      isQuoteLine(next) ||
      (!isBlank(unquote(lines[index - 1]!)) && isLazyContinuation(next, lines[index + 1], 'quote')),
  )
  const shown = lines.slice(at, end).map(each => (isQuoteLine(each) ? unquote(each) : each))
  return { type: 'quote', text: shown.join('\n'), end }
}

const indentedCode: Reader = (line, lines, at) => {
  if (!isIndentedCode(line)) return
  const end = skipWhile(lines, at, isIndentedCode)
  return { type: 'code', text: join(lines, at, end).replace(/(^|\n)(?: {4}|\t)/g, '$1'), end }
}

const divider: Reader = (line, _lines, at) => {
  if (isThematicBreak(line)) return { type: 'divider', text: '', end: at + 1 }
}

const underlinedHeading: Reader = (line, lines, at) => {
  const underline = lines[at + 1]
  if (!isSetextUnderline(underline)) return
  const type = underline!.includes('=') ? 'h1' : 'h2'
  return { type, text: line.trim(), end: at + 2 }
}

/** Tried in this order. */
const readers = [
  frontMatter,
  comment,
  html,
  fencedCode,
  table,
  heading,
  listItem,
  quote,
  indentedCode,
  divider,
  underlinedHeading,
]

function readBlock(lines: string[], at: number): Found {
  for (const read of readers) {
    const found = read(lines[at]!, lines, at)
    if (found) return found
  }
  return verbatim('p', lines, at, skipContinuations(lines, at, 'paragraph'))
}

function skipWhile(lines: string[], from: number, holds: (line: string, index: number) => boolean): number {
  let index = from
  while (index < lines.length && holds(lines[index]!, index)) index++
  return index
}

const skipContinuations = (lines: string[], at: number, context: LineContext) =>
  skipWhile(lines, at + 1, (line, index) => isLazyContinuation(line, lines[index + 1], context))

const join = (lines: string[], from: number, end: number) => lines.slice(from, end).join('\n')

const verbatim = (type: Found['type'], lines: string[], at: number, end: number): Found => ({
  type,
  text: join(lines, at, end),
  end,
})

const freshId = () => Math.random().toString(36).slice(2)
