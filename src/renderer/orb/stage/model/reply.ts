/** Splits a reply of the orb into its next moves and its lines, and tells whether it ends with an offer. */
import { liftOptionsLine } from '../../../chat/model/assembly/optionsLine'

const BLOCK = /```[\s\S]*?(?:```|$)|(?:(?!```).+\n?)+/g
const IS_WHOLE = /^```|^\s*(?:[-*+]|\d+[.)]) /m
const OFFER = /\b(?:(?:want|like) me to|(?:shall|should|may) I)\b[^.!]*\?$|\bsay (?:the word|["“*]*go\b)/i

const sentences = new Intl.Segmenter('en', { granularity: 'sentence' })

export function parseOptionsLine(reply: string): { prose: string; labels: string[] } {
  const { text, labels } = liftOptionsLine(reply)
  return { prose: text.trim(), labels }
}

/** One sentence per box. A list or a piece of code stays together. */
export const splitDialogueLines = (prose: string): string[] =>
  (prose.match(BLOCK) ?? [])
    .flatMap(block => (IS_WHOLE.test(block) ? block : sentencesOf(block.replace(/\s+/g, ' '))))
    .map(line => line.trim())
    .filter(Boolean)

export const offersToAct = (prose: string): boolean => OFFER.test(splitDialogueLines(prose).at(-1) ?? '')

function sentencesOf(paragraph: string): string[] {
  const lines: string[] = []
  for (const { segment } of sentences.segment(paragraph))
    lines.push(isUnfinished(lines.at(-1)) ? lines.pop() + segment : segment)
  return lines
}

/** True if the text was cut inside a word, as in "README.MD", or between two marks that belong together. */
const isUnfinished = (line: string | undefined) =>
  line !== undefined && (!line.endsWith(' ') || ['`', '**'].some(mark => line.split(mark).length % 2 === 0))
