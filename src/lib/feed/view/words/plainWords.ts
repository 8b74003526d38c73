/** The team writes of exit codes, commands and paths. The person is told what happened. */
import { collapseSpaces } from '../../../base/text/plainText'

const SENTENCE_END = /(?<=[.!?])\s+/
const EXIT_NOTE = /\s*\(exit(?: code)? -?\d+\)/g
const COMMAND_HINTS = [/\bnuvro\s+[a-z][\w-]*(?:[\s`]|$)/, /^\s*(?:usage|run|try):/i]

const BOOKKEEPING = [
  /^(?:receipt|proof|commit|branch|worktree|task id|run id|session)s?:\s*\S*$/i,
  /^(?:moved to review|marked (?:as )?(?:done|ready)|no files changed)\b/i,
]

const PLAINER: [RegExp, string][] = [
  [new RegExp(EXIT_NOTE, 'gi'), ''],
  [/\b(?:receipt|proof):\s*\S+/gi, ''],
  [/\b(?:nuvro|src|lib|scripts|backend|app|tests?)\/[\w./-]+/g, ''],
  [/\bworktrees\b/gi, 'working copies'],
  [/\bworktree\b/gi, 'working copy'],
  [/\bverifier(s?)\b/gi, 'check$1'],
  [/\bagent(s?)\b/gi, 'teammate$1'],
]

export function plainTeamWords(text: string): string {
  const sentences = text
    .replace(EXIT_NOTE, '')
    .replace(/\s*\([a-z]+(?:-[a-z]+)+\)/g, '')
    .replaceAll("the member's", "the teammate's")
    .replace(/\bthis member\b/gi, found => (found[0] === 'T' ? 'This teammate' : 'this teammate'))
    .split(SENTENCE_END)
    .filter(sentence => !COMMAND_HINTS.some(hint => hint.test(sentence)))
  return collapseSpaces(sentences.join(' ')) || text.trim()
}

/** What a result or its proof says, as one line. */
export function plainProofLine(text: string | null): string | null {
  const pieces = (text ?? '')
    .split(/\[(?:un)?verified\]|\n|(?<=[.!?])\s+/i)
    .map(piece => piece.trim())
    .filter(piece => piece && !BOOKKEEPING.some(pattern => pattern.test(piece)))
  const line = PLAINER.reduce(
    (line, [pattern, plain]) => line.replace(pattern, plain),
    plainTeamWords(pieces.join(' ')),
  )
  return /\p{L}{2}/u.test(line) ? collapseSpaces(line) : null
}
