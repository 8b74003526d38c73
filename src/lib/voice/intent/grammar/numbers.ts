import type { Heard } from './parser'
import { firstMention } from './phrase'

const numberWords = ['one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine', 'ten']

/** The number with which the first mention of the phrase begins, in digits or as a word up to ten. */
export function numberAt(sentence: string, phrase: string): number | undefined {
  const word = firstMention(sentence, phrase)?.split(' ')[0]?.toLowerCase()
  if (!word) return undefined
  return numberWords.includes(word) ? numberWords.indexOf(word) + 1 : Number(word)
}

/** How often a key, a scroll or a move of the pointer is asked for. */
export function repeatCount({ sentence }: Heard): number {
  if (firstMention(sentence, 'twice')) return 2
  return numberAt(sentence, '(N|AMOUNT-WORD) (times?|steps?|notch|notches|pages?)') ?? 1
}
