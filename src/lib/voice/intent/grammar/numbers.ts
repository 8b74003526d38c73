/** Whole numbers, in digits or as a transcript spells them out. */
import type { Heard } from './parser'
import { firstMention } from './phrase'

const SMALL =
  'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'.split(
    ' ',
  )
const TENS = 'zero ten twenty thirty forty fifty sixty seventy eighty ninety'.split(' ')

/** Source of an expression for numbers: in words up to 100, in digits any. */
export const NUMBER = `(?:\\d+(?!\\d)|(?:(?:an?|one) hundred|(?:${TENS.slice(2).join('|')})(?:[ -](?:${SMALL.slice(1, 10).join('|')}))?|${SMALL.join('|')})\\b)`

/** NaN for what `NUMBER` doesn't fit. */
export function numberFrom(said: string): number {
  const [first = '', second = ''] = said.toLowerCase().split(/[ -]/)
  if (second === 'hundred') return 100
  const tens = TENS.indexOf(first, 2)
  if (tens < 0) return SMALL.includes(first) ? SMALL.indexOf(first) : Number(first || Number.NaN)
  return tens * 10 + Math.max(0, SMALL.indexOf(second))
}

const IRREGULAR: Record<string, string> = {
  first: 'one',
  second: 'two',
  third: 'three',
  fifth: 'five',
  eighth: 'eight',
  ninth: 'nine',
  twelfth: 'twelve',
  twentieth: 'twenty',
  thirtieth: 'thirty',
}
const REGULAR = 'fourth|sixth|seventh|tenth|eleventh|(?:thir|four|fif|six|seven|eigh|nine)teenth'

/** "21st" or "twenty-first". */
export const ORDINAL = `(?:\\d{1,2}(?:st|nd|rd|th)|(?:(?:twenty|thirty)[ -])?(?:${Object.keys(IRREGULAR).join('|')}|${REGULAR}))\\b`

/** Also reads a plain number. */
export const ordinalFrom = (said: string): number =>
  numberFrom(
    said.toLowerCase().replace(/\w+$/, word => IRREGULAR[word] ?? word.replace(/(?:st|nd|rd|th)$/, '')),
  )

/** The number at the start of the phrase's first mention. */
export function numberAt(sentence: string, phrase: string): number | undefined {
  const word = firstMention(sentence, phrase)?.split(' ')[0]
  return word ? numberFrom(word) : undefined
}

/** How often a key, a scroll or a move of the pointer is asked for. */
export function repeatCount({ sentence }: Heard): number {
  if (firstMention(sentence, 'twice')) return 2
  return numberAt(sentence, '(N|AMOUNT-WORD) (times?|steps?|notch|notches|pages?)') ?? 1
}
