/**
 * Makes text that is still coming fit to be seen. Half a mark of markdown, or half a line that won't stay in the text,
 * would flash up and then turn into something else.
 */

/** Held back at the end of the text until more has come. */
const NOT_YET: readonly RegExp[] = [
  // It may become a line of options, which are shown as buttons.
  /(?:^|\n)[ \t]*(?:O|OP|OPT|OPTI|OPTIO|OPTION|OPTIONS|OPTIONS:[^\n]*)$/,
  // Until the line below it is whole, the head of a table reads like a sentence full of bars.
  /(?:^|(?<!\|[^\n]*)\n)[ \t]*\|[^\n]*(?:\n[ \t]*(?:\|[^\n]*)?)?$/,
  // A tag or a comment may be no part of what is read.
  /<(?:\/?[a-z]*|![^>`]*)$/,
  // A mark to which nothing belongs yet.
  /(?:^|\n)[ \t]*(?:#{1,6}|[-*+>]|\d{1,3}[.)]|`{1,2}|~{1,2})[ \t]*$/,
]
/** A link whose address hasn't come whole. Its words can be read already. */
const HALF_LINK = /!?\[([^\]\n]*)(?:\](?:\([^)\n]*)?)?$/
const FENCE = /^[ \t]*(?:`{3,}|~{3,})/gm

/** Empty when there is nothing to see yet. */
export function readableSoFar(text: string): string {
  const isCode = (text.match(FENCE)?.length ?? 0) % 2 === 1
  if (isCode) return text.replace(/\n[ \t]*(?:`{1,2}|~{1,2})$/, '')
  const start = text.lastIndexOf('\n\n') + 1
  const paragraph = NOT_YET.reduce((rest, pattern) => rest.replace(pattern, ''), text.slice(start))
  const lastLine = paragraph.lastIndexOf('\n') + 1
  const readable = text.slice(0, start) + paragraph.slice(0, lastLine) + closed(paragraph.slice(lastLine))
  return readable.trim() ? readable : ''
}

/** Ends what is bold or code so far, instead of showing the marks that begin it. */
function closed(line: string): string {
  if (isOpen(line, '`')) return line.endsWith('`') ? line.slice(0, -1) : `${line}\``
  const words = line.replace(HALF_LINK, '$1')
  const whole = words.replace(/(?<!\*)\*$/, '')
  if (!isOpen(whole, '**')) return whole
  const bold = whole.trimEnd()
  return bold.endsWith('**') ? bold.slice(0, -2) : `${bold}**`
}

const isOpen = (line: string, mark: string): boolean => line.split(mark).length % 2 === 0
