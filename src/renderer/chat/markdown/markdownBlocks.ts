/**
 * Cuts markdown into pieces that mean the same alone as in the whole. While a reply grows, only its last piece is read
 * anew; those before it stay as they were drawn.
 */

/** A definition (`[1]: https://…`) can belong to any place of the text. */
const DEFINITION = /^ {0,3}\[[^\]\n]+\]:/m
const LIST_ITEM = /^(?:[-*+]|\d{1,9}[.)])(?:[ \t]|$)/
/** In a list, a fence may stand right behind the item's mark. */
const FENCE = /^[ \t]*(?:(?:[-*+]|\d{1,9}[.)])[ \t]+)?(`{3,}(?=[^`]*$)|~{3,})/

export function markdownBlocks(text: string): string[] {
  if (DEFINITION.test(text)) return [text]
  const blocks: string[] = []
  let start = 0
  let fence = ''
  let isList = false
  /** The block may end here: after a blank line, or a fence at the margin. */
  let hasEnded = false

  for (let at = 0; at < text.length; ) {
    const next = text.indexOf('\n', at) + 1 || text.length
    const line = text.slice(at, next).trimEnd()
    if (fence) {
      if (closes(line, fence)) {
        hasEnded = !/^[ \t]/.test(line)
        isList &&= !hasEnded
        fence = ''
      }
    } else if (!line) hasEnded = true
    else {
      const isIndented = /^[ \t]/.test(line)
      const isItem = LIST_ITEM.test(line)
      const [, opening = ''] = FENCE.exec(line) ?? []
      const isFence = opening !== '' && line.startsWith(opening)
      if (at > start && !isIndented && (isFence || (hasEnded && !(isList && isItem)))) {
        blocks.push(text.slice(start, at))
        start = at
        isList = false
      }
      isList ||= isItem
      hasEnded = false
      fence = opening
    }
    at = next
  }
  if (start < text.length) blocks.push(text.slice(start))
  return blocks
}

function closes(line: string, fence: string): boolean {
  const mark = line.trimStart()
  return mark.startsWith(fence) && mark === fence[0]!.repeat(mark.length)
}
