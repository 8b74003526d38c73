import { groupBy } from '../../base/lists'
import { BYTE_ORDER_MARK } from './blocks'
import { isBlank, isQuoteLine } from './lineRules'

/**
 * An edited text, with what no block holds of the text before it: the byte-order mark, how each line ends, and the white
 * space on blank lines. A line that is new ends like the one whose place it takes.
 */
export function likeBefore(before: string, edited: string): string {
  if (!/^\ufeff|\r\n|^[^\S\n]+$/m.test(before)) return edited
  const mark = BYTE_ORDER_MARK.exec(before)?.[0] ?? ''
  const old = linesOf(before.slice(mark.length))
  const lines = linesOf(edited)
  const isSame = (one: string | undefined, other: string | undefined) =>
    one !== undefined && other !== undefined && bare(one) === bare(other)

  let start = 0
  while (isSame(old[start], lines[start])) start++
  let end = 0
  const most = Math.min(old.length, lines.length) - start
  while (end < most && isSame(old.at(-1 - end), lines.at(-1 - end))) end++

  const replaced = old.slice(start, old.length - end)
  const moved = groupBy(replaced, bare)
  let ending = endingOf(old[start - 1]) ?? endingOf(old[0]) ?? '\n'
  const changed = lines.slice(start, lines.length - end).map((line, index) => {
    ending = endingOf(replaced[index]) ?? ending
    return moved.get(bare(line))?.shift() ?? line.replace(/\n$/, ending)
  })
  return [mark, ...old.slice(0, start), ...changed, ...old.slice(old.length - end)].join('')
}

/**
 * An edited block of prose, whose other lines end as they did: with blanks that no page shows, or with a backslash in
 * place of the two that make a break.
 */
export function withLineEndsOf(before: string, edited: string): string {
  const known = groupBy(linesByMeaning(before), ({ meaning }) => meaning)
  return linesByMeaning(edited)
    .map(({ line, meaning }) => known.get(meaning)?.shift()?.line ?? line)
    .join('\n')
}

const linesByMeaning = (text: string) =>
  text.split('\n').map((line, index, lines) => {
    const words = line.endsWith('\\') ? line.slice(0, -1) : line.trimEnd()
    // In a quote, every line has a break.
    const isBreak = !isQuoteLine(line) && / {2}$|\\$/.test(line)
    const end = index === lines.length - 1 ? 'end' : isBreak ? 'break' : 'wrap'
    return { line, meaning: `${words} ${end}` }
  })

/** Each with its line break. */
const linesOf = (text: string) => text.split(/(?<=\n)/)
const endingOf = (line = '') => /\r?\n$/.exec(line)?.[0]
const bare = (line: string) => (isBlank(line) ? line.replace(/[^\n]/g, '') : line.replace(/\r\n$/, '\n'))
