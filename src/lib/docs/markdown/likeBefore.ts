import { groupBy, sharedEnds } from '../../base/lists'
import { BYTE_ORDER_MARK } from './blocks'
import { isBlank } from './lineRules'

/**
 * `edited`, with what no block holds taken from `before`: the byte-order mark, how each line ends, and the white space
 * on blank lines. A new line ends like the one whose place it takes.
 */
export function likeBefore(before: string, edited: string): string {
  if (!/^\ufeff|\r\n|^[^\S\n]+$/m.test(before)) return edited
  const mark = BYTE_ORDER_MARK.exec(before)?.[0] ?? ''
  const old = linesOf(before.slice(mark.length))
  const lines = linesOf(edited)
  const { start, end } = sharedEnds(old, lines, (one, other) => bare(one) === bare(other))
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
 * `edited`, with the white space that `before` has between the same two words. A page shows little of it: several
 * blanks, one that doesn't break, a backslash in place of the two that make a break. Where one word is new, the other
 * decides.
 */
export function withSpacesOf(before: string, edited: string): string {
  const known = groupBy(spacesIn(before), ({ key }) => key)
  const found = spacesIn(edited).map(each => ({ ...each, same: known.get(each.key)?.shift() }))
  const left = [...known.values()].flat().filter(({ space, next }) => next && space !== ' ')
  return found
    .map(({ same, ...each }) => {
      if (same) return each.word + same.space
      const at = left.findIndex(
        ({ kind, word, next }) => kind === each.kind && (word === each.word || next === each.next),
      )
      return each.word + (at < 0 ? each : left.splice(at, 1)[0]!).space
    })
    .join('')
}

/** Each with the words beside it. */
function spacesIn(text: string) {
  const pieces = text.split(/((?:\\(?=\n))?\s+)/)
  const spaces = []
  for (let at = 0; at < pieces.length; at += 2) {
    const [word = '', space = '', next = ''] = pieces.slice(at, at + 3)
    // In a quote, every line has a break.
    const isBreak = next !== '>' && /(\\| {2})\n/.test(space)
    const kind = isBreak ? 'break' : space.includes('\n') ? 'wrap' : 'blank'
    spaces.push({ word, space, next, kind, key: `${word} ${kind} ${next}` })
  }
  return spaces
}

/** Each with its line break. */
const linesOf = (text: string) => text.split(/(?<=\n)/)
const endingOf = (line = '') => /\r?\n$/.exec(line)?.[0]
const bare = (line: string) => (isBlank(line) ? line.replace(/[^\n]/g, '') : line.replace(/\r\n$/, '\n'))
