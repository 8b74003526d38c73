/**
 * Cuts the greeting and sign-off that the model adds although it was told not to. While the body streams, whatever
 * could still become one is held back: what is shown is always the start of the final text.
 */
import { capitalizeLabel } from '../../base/text/capitalizeLabel'

const GREETING = /^(?:hi|hello|hey|dear|good (?:morning|afternoon|evening))\b[^,!\n]{0,40}[,!]?\s*/i
const CLOSERS =
  /^(best|thanks|thank you|many thanks|cheers|regards|kind regards|warm regards|warmly|sincerely|all the best|talk soon|take care)\b/i
const CLOSER_AT_END = /\s+(?:best|thanks|cheers|(?:best |kind )?regards|sincerely|warmly)[,!.]?\s+$/i
const SIGN_OFF_WORDS = 4

export function cleanDraftBody(
  written: string,
  { final, names }: { final: boolean; names: string[] },
): string {
  const text = written.replaceAll('\r', '').trimStart()
  const isGreetingOpen = GREETING.test(text) && !/[,!\n]/.test(text.slice(0, 50)) && wordsOf(text).length < 6
  if (isGreetingOpen && !final) return ''
  const signers = ['olni', ...names.map(name => name.trim().toLowerCase())]
  const lines = withoutGreeting(text).split('\n')
  if (final) return withoutSignOff(lines, signers)

  const writing = lines.pop()!
  const words = wordsOf(writing)
  // Room for a closing of two words and the longest name.
  const held = 2 + Math.max(...signers.map(name => wordsOf(name).length))
  return words.length > Math.max(SIGN_OFF_WORDS, held)
    ? [...lines, writing.slice(0, words.at(-held)!.index).trimEnd()].join('\n')
    : withoutSignOff(lines, signers)
}

const wordsOf = (text: string) => [...text.matchAll(/\S+/g)]

function withoutGreeting(text: string): string {
  const rest = text.replace(GREETING, '')
  return rest === text ? text : capitalizeLabel(rest)
}

/** The first line always stays: a body may be just "Thanks!". */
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
