/**
 * The notation of the rules on what a person wrote. A part is a list of choices between bars, in the syntax of regular
 * expressions; a blank within a choice is exactly one blank.
 */
type Part = string | { optional: string }

export type TextTest = (text: string) => boolean

export const maybe = (optional: string): Part => ({ optional })

/** Whole words: the parts in this order, with any white space between them. */
export function phrase(...parts: Part[]): string {
  const first = parts.findIndex(part => typeof part === 'string')
  const pieces = parts.map((part, index) => {
    if (typeof part === 'string') return index === first ? `(?:${part})` : `\\s+(?:${part})`
    return index < first ? `(?:(?:${part.optional})\\s+)?` : `(?:\\s+(?:${part.optional}))?`
  })
  return `\\b${pieces.join('')}\\b`
}

/** At most `distance` characters lie between the two. */
export const near = (first: string, distance: number, second: string): string =>
  `${phrase(first)}[^]{0,${distance}}${phrase(second)}`

export const nearEitherWay = (one: string, distance: number, other: string): string =>
  `${near(one, distance, other)}|${near(other, distance, one)}`

/** Whether a text holds any of these as whole words, in any letter case. */
export const holds = (...patterns: string[]): TextTest => testOf(phrase(patterns.join('|')))

/** Whether a text is any of these from its first character to its last. */
export const isWholly = (...patterns: string[]): TextTest => testOf(`^(?:${patterns.join('|')})$`)

export const anyOf =
  (...tests: TextTest[]): TextTest =>
  text =>
    tests.some(test => test(text))

export const allOf =
  (...tests: TextTest[]): TextTest =>
  text =>
    tests.every(test => test(text))

export const not =
  (test: TextTest): TextTest =>
  text =>
    !test(text)

/** Words between blanks or line breaks, for the long lists. */
export const wordList = (words: string): string[] => words.trim().split(/\s+/)

/** Compiled on first use: most people never choose this engine. */
function testOf(source: string): TextTest {
  let pattern: RegExp | undefined
  return text => {
    pattern ??= new RegExp(source, 'i')
    return pattern.test(text)
  }
}
