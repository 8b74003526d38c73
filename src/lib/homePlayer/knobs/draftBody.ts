/**
 * Cuts the greeting and sign-off that the model adds although it was told not to. While the body streams, words that
 * may still belong to one are held back, so the shown text is always the start of the final one.
 */
import { capitalizeLabel } from '../../base/text/capitalizeLabel'

const OPENER = /^(?:hi|hello|hey|dear|good (?:morning|afternoon|evening))\b/i
const LONGEST_ADDRESS = 40
const MOST_NAMES = 4
/** Words in a greeting that are no name. */
const NAMELESS = new Set(
  'there all both everyone everybody team folks again sir madam or and & van von der den de la di'.split(' '),
)
const CLOSERS =
  /^(best|thanks|thank you|many thanks|cheers|regards|kind regards|warm regards|warmly|sincerely|all the best|talk soon|take care)\b/i
const CLOSER_AT_END = /\s+(?:best|thanks|cheers|(?:best |kind )?regards|sincerely|warmly)[,!.]?\s+$/i
const SIGN_OFF_WORDS = 4

export function cleanDraftBody(
  written: string,
  { final, names }: { final: boolean; names: string[] },
): string {
  const text = written.replaceAll('\r', '').trimStart()
  const greeting = greetingOf(text)
  if (greeting === undefined && !final) return ''
  const signers = ['olni', ...names.map(name => name.trim().toLowerCase())]
  const lines = (greeting ? capitalizeLabel(text.slice(greeting.length)) : text).split('\n')
  if (final) return withoutSignOff(lines, signers)

  const writing = lines.pop()!
  const words = wordsOf(writing)
  // The longest possible sign-off: two words and the longest name.
  const held = 2 + Math.max(...signers.map(name => wordsOf(name).length))
  return words.length > Math.max(SIGN_OFF_WORDS, held)
    ? [...lines, writing.slice(0, words.at(-held)!.index).trimEnd()].join('\n')
    : withoutSignOff(lines, signers)
}

const wordsOf = (text: string) => [...text.matchAll(/\S+/g)]

/**
 * The greeting at the text's beginning: an opener with names behind it, or a line that ends with a comma. "Good
 * afternoon works for me" is what the person wants to say. Undefined while the next words can still decide it.
 */
function greetingOf(text: string): string | undefined {
  const [opener] = OPENER.exec(text) ?? []
  if (!opener) return ''
  const [address] = /^[^,!\n]*/.exec(text.slice(opener.length))!
  if (address.length > LONGEST_ADDRESS) return ''
  const [end] = /^[,!]?\s*/.exec(text.slice(opener.length + address.length))!
  const greeting = opener + address + end
  const names = wordsOf(address).map(([word]) => word)
  const isNames =
    names.length <= MOST_NAMES && names.every(name => NAMELESS.has(name) || !/^\p{Ll}/u.test(name))
  if (end && isNames) return greeting
  if (/^,.*\n/.test(end)) return greeting
  return greeting === text && /^,?[^\S\n]*$/.test(end) ? undefined : ''
}

/** Always keeps the first line: a body may be just "Thanks!". */
function withoutSignOff(lines: string[], signers: string[]): string {
  const last = lines.findLastIndex((line, index) => index === 0 || !isSignOff(line, signers))
  const body = lines
    .slice(0, last + 1)
    .join('\n')
    .trim()
  const signed = body.replace(/[.!]$/, '')
  const beforeName = signers
    .filter(name => signed.toLowerCase().endsWith(name))
    .map(name => signed.slice(0, -name.length))
    .find(start => CLOSER_AT_END.test(start))
  return beforeName?.replace(CLOSER_AT_END, '') ?? body
}

function isSignOff(line: string, signers: string[]): boolean {
  const bare = line.trim().replace(/[,.!]+$/, '')
  return (
    bare === '' ||
    signers.includes(bare.toLowerCase()) ||
    /^[-–—]+\s*\S+$/.test(bare) ||
    (CLOSERS.test(bare) && wordsOf(bare).length <= SIGN_OFF_WORDS)
  )
}
