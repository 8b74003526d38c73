/** What a message asks for, and what it is about. */
import type { ContextPack } from '../../../types'

const anyWord = (words: string) => new RegExp(`\\b(?:${words})\\b`, 'i')

const FIX = anyWord(
  'fix|bug|issue|broken|failing|failed|error|stopped|interrupted|regression|debug|dig in|patch|repair',
)
const LOOP = anyWord(
  'loops?|wakes?|heartbeat|cadence|scheduler|always-on|autopilot|receipts?|runs?|journal|logs?|lessons|proof|status',
)
const READING = anyWord(
  'read|show|summari[sz]e|status|what|where|why|latest|recent|happened|stuck|blocked|open|closed|see|inspect|check',
)

const STOP_WORDS = new Set('the and for with this that from into what fix issue bug please'.split(' '))
const KEYWORD = /[a-z\d][a-z\d._-]{2,}/g
const FILE_ENDING = /^[\w./-]+\.(?:[cm]?[jt]sx?|json|md|s?css|html|sh|py|go|rs|txt|ya?ml|toml)\b/
const MOST_KEYWORDS = 16
const MOST_FILES = 12

export function routeOf(message: string): ContextPack['route'] {
  const isLoop = LOOP.test(message) && READING.test(message)
  if (FIX.test(message)) return isLoop ? 'loop+fix' : 'fix'
  return isLoop ? 'loop' : 'none'
}

/** Tells whether a line holds one of the message's keywords or names one of its files. */
export function lineMatcher(message: string): (line: string) => boolean {
  const fileNames = namedFiles(message).map(file => file.slice(file.lastIndexOf('/') + 1).toLowerCase())
  const wanted = [...keywordTokens(message), ...fileNames]
  return line => wanted.some(word => line.toLowerCase().includes(word))
}

const keywordTokens = (message: string): string[] =>
  [...new Set(message.toLowerCase().match(KEYWORD))]
    .filter(word => !STOP_WORDS.has(word))
    .slice(0, MOST_KEYWORDS)

/** Goes run by run: one pattern over a long pasted token would start anew at each letter. */
function namedFiles(message: string): string[] {
  const runs = message.match(/\w[\w./-]*/g) ?? []
  return [...new Set(runs.flatMap(run => FILE_ENDING.exec(run)?.[0] ?? []))].slice(0, MOST_FILES)
}
