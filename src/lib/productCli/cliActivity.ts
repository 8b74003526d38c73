/**
 * Recognises what one literal command line does, so that a chat shows a plain label for it and knows which other
 * engines were asked. Shell syntax is never interpreted: a line that has any is not recognised at all.
 */
import type { CliActivity } from '../../types'

const LONGEST_COMMAND = 32_000
const LONGEST_NOTE = 200

const PLAIN_WORD = /^[a-z][a-z\d-]*$/
const SHELL = /^(?:sh|bash|zsh)$/
const SHELL_FLAGS = /^-[a-z]*c$/
const MODEL = /^[a-z\d][\w.:-]{1,99}$/i
const ENGINES: Record<string, 'Claude' | 'Devin'> = { claude: 'Claude', devin: 'Devin' }

/** Takes a command line or its arguments. */
export function cliActivity(command: unknown): CliActivity | undefined {
  let words = wordsOf(command)
  if (SHELL.test(programOf(words)) && SHELL_FLAGS.test(words[1] ?? '') && words.length === 3) {
    words = splitWords(words[2]!)
  }
  const program = programOf(words)
  if (program === 'nuvro') return productActivity(words.slice(1))
  if (Object.hasOwn(ENGINES, program)) return engineActivity(ENGINES[program]!, words)
}

/**
 * Reads the label of a tool call that an older version saved. It kept at most 60 characters of the command: what was
 * cut away is never made up.
 */
export function savedCliActivity(label: unknown): CliActivity | undefined {
  const command = typeof label === 'string' ? /^(?:running|ran)\s+(.+)$/is.exec(label)?.[1] : undefined
  if (!command?.endsWith('…')) return cliActivity(command)
  const memory =
    /^(?:(?:[^\s'"]*\/)?(?:zsh|bash|sh)\s+-[a-z]*c\s+['"])?(?:[^\s'"]*\/)?nuvro\s+memory\s+(search|read)\s+[^\s-]/
  const action = memory.exec(command)?.[1]
  if (action) return { kind: action === 'search' ? 'memory-search' : 'memory-read' }
}

function productActivity([area = '', action = '', target = '', ...rest]: string[]): CliActivity | undefined {
  if (!PLAIN_WORD.test(area)) return
  if ([action, target, ...rest].some(isHelp)) return { kind: 'nuvro', subject: `${area} help` }
  if (area === 'memory' && target && !target.startsWith('-')) {
    if (action === 'search') return { kind: 'memory-search' }
    if (action === 'read') return { kind: 'memory-read', subject: target.slice(0, LONGEST_NOTE) }
  }
  return { kind: 'nuvro', subject: PLAIN_WORD.test(action) ? `${area} ${action}` : area }
}

function engineActivity(engine: 'Claude' | 'Devin', words: string[]): CliActivity | undefined {
  if (!words.includes('-p') || words.some(word => isHelp(word) || word === '--version')) return
  const model = words[words.indexOf('--model') + 1]
  if (words.includes('--model') && MODEL.test(model ?? '')) return { kind: 'engine', engine, model: model! }
}

const isHelp = (word: string) => word === '--help' || word === '-h'
const programOf = (words: string[]) => words[0]?.split('/').at(-1) ?? ''

function wordsOf(command: unknown): string[] {
  if (Array.isArray(command)) return command.every(word => typeof word === 'string') ? command : []
  return typeof command === 'string' && command.length <= LONGEST_COMMAND ? splitWords(command) : []
}

/** The arguments of a line without any shell syntax; none at all when there is some. */
function splitWords(line: string): string[] {
  // Engines that run without a person close their input like this.
  const rest = line.trim().replace(/(?<![ \t])[ \t]+<[ \t]*\/dev\/null$/, '')
  const word = /[ \t]*(?:"([^"\\]*(?:\\.[^"\\]*)*)"|'([^']*)'|([^\s;&|<>()$`'"\\]+))(?=[ \t]|$)/sy
  const words: string[] = []
  while (word.lastIndex < rest.length) {
    const match = word.exec(rest)
    if (!match) return []
    const [, double, single, bare] = match
    words.push(double?.replace(/\\(["\\$`])/g, '$1') ?? single ?? bare!)
  }
  return words
}
