/** Tidies what a small model writes. */

const SENTENCE_OR_ITEM_END = /[.!?]["')\]]*(?=\s|$)|(?=\n\s*(?:[-*•]|\d+[.)])\s)/g
const ITEM_NUMBER = /(?:^|\n)\s*\d+\.$/

export const firstLine = (answer: string): string => answer.trim().split('\n', 1)[0]!.trim()

/** Models decorate a verdict with stars and quotes. */
export const verdictLine = (answer: string): string => firstLine(answer).replace(/^[\s*"'`]+/, '')

export const noEmDash = (text: string): string => text.replace(/\s*—\s*/g, ', ')

/** Cuts off the sentence or list item that the token limit interrupted. A text without any sentence end stays whole. */
export function endAtSentence(said: string): string {
  const text = said.trimEnd()
  const cut = [...text.matchAll(SENTENCE_OR_ITEM_END)]
    .map(end => end.index + end[0].length)
    // The dot of "3." ends no sentence.
    .findLast(place => !ITEM_NUMBER.test(text.slice(0, place)))
  return cut ? text.slice(0, cut).trimEnd() : text
}
