/** The text and marks of an element as markdown. What the person typed is written as typed: nothing is escaped. */

import { isBlank, isLazyContinuation, type LineContext } from '../../../../lib/docs/markdown/lineRules'

/** Stands for a line break element until the lines are split. No text of a page holds it. */
const BREAK = '\0'

/** A line for each line break that the element shows, at least one. Nested lists are left out. */
export const inlineLinesByBr = (element: Node): string[] =>
  withPlainSpaces(inlineMarkdown(element))
    .trim()
    .split(BREAK)
    .map(line => wrappedLine(line, element.nodeName === 'LI' ? 'list' : 'paragraph'))

export const getText = (element: Node): string =>
  onOneLine(inlineMarkdown(element)).replace(/\s+/g, ' ').trim()

export const imageMarkdown = (image: Element): string =>
  `![${image.getAttribute('alt') ?? ''}](${image.getAttribute('data-md-src') ?? image.getAttribute('src') ?? ''})`

export const withPlainSpaces = (text: string): string => text.replaceAll('\u00a0', ' ')

function inlineMarkdown(parent: Node): string {
  let markdown = ''
  for (let node = parent.firstChild; node; node = node.nextSibling) {
    if (node instanceof Text) markdown += node.data
    else if (node instanceof Element) markdown += elementMarkdown(node)
  }
  return markdown
}

function elementMarkdown(element: Element): string {
  const inner = () => onOneLine(inlineMarkdown(element))
  switch (element.localName) {
    case 'br':
      return BREAK
    case 'input':
    case 'ul':
    case 'ol':
      return ''
    case 'img':
      return imageMarkdown(element)
    case 'strong':
    case 'b':
      return emphasised(inner(), '**')
    case 'em':
    case 'i':
      return emphasised(inner(), '*')
    case 'del':
    case 's':
    case 'strike':
      return wrapped(inner(), '~~')
    case 'code':
      return wrapped(element.textContent, '`')
    case 'a':
      return `[${inner()}](${element.getAttribute('href') ?? element.getAttribute('data-md-href') ?? ''})`
    default:
      return inlineMarkdown(element)
  }
}

/** Asterisks beside a space mark nothing, so the spaces stay outside. */
function emphasised(text: string, mark: string): string {
  const core = text.trim()
  return core ? text.replace(core, () => wrapped(core, mark)) : text
}

const wrapped = (text: string, mark: string) => text && mark + text + mark
const onOneLine = (text: string) => text.replaceAll(BREAK, ' ')

/** Keeps the text wrapped as it was, unless editing made a piece look like a block of its own. */
function wrappedLine(text: string, context: LineContext): string {
  const pieces = text.split('\n').filter(piece => !isBlank(piece))
  let line = ''
  pieces.forEach((piece, index) => {
    if (index > 0) line += isLazyContinuation(piece, pieces[index + 1], context) ? '\n' : ' '
    // Two spaces would make a break.
    line += piece.replace(/(?<=\S)\s\s+$/, '')
  })
  return line
}
