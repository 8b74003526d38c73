/** A run of tool calls in one line: "Read 3 files, ran 2 searches". */
import type { ToolCall } from '../../../../types'
import { activityOf } from './toolActivity'

type Kind = 'memory-search' | 'memory-read' | 'nuvro' | 'read' | 'search' | 'edit' | 'command' | 'other'

/** By the first word of a label that says something. */
const HEADS: Record<Exclude<Kind, 'memory-search' | 'memory-read' | 'nuvro' | 'other'>, string> = {
  read: 'read reading explore glob ls open opened cat view list listing fetch webfetch head tail sed awk',
  search: 'grep rg search searching find finding found websearch web_search',
  edit: 'edit editing write writing multiedit create creating update updated updating apply notebookedit',
  command: 'bash zsh sh run exec execute executing shell command npm npx node git',
}
const KIND_OF_HEAD = new Map(
  Object.entries(HEADS).flatMap(([kind, heads]) => heads.split(' ').map(head => [head, kind as Kind])),
)
/** The next word says what was done. */
const HELPING_WORDS = new Set(['running', 'ran', 'used', 'using', 'completed'])

/** In the order in which they are told: finished, and still running. `|` stands before a plural. */
const PIECES: [Kind, string, string][] = [
  ['memory-search', 'searched Nuvro memory', 'searching Nuvro memory'],
  ['memory-read', 'read # memory note|s', 'reading # memory note|s'],
  ['nuvro', 'Nuvro #', 'Nuvro #'],
  ['read', 'read # file|s', '# file read|s'],
  ['search', 'ran # search|es', '# search|es'],
  ['edit', 'made # edit|s', '# edit|s'],
  ['command', 'ran # command|s', '# command|s'],
  ['other', 'did # other thing|s', '# other action|s'],
]

export function toolActivitySummary(calls: readonly ToolCall[] = []): string | undefined {
  const isFinished = calls.every(({ done }) => done)
  const counts = new Map<Kind, number>()
  /** The commands of the product are told by name, each once. */
  const commands = new Set<string>()
  for (const call of calls) {
    const activity = activityOf(call)
    if (activity?.kind === 'nuvro') commands.add(activity.subject)
    else {
      const kind = !activity || activity.kind === 'engine' ? kindOfLabel(call.label) : activity.kind
      counts.set(kind, (counts.get(kind) ?? 0) + 1)
    }
  }

  const pieces: string[] = []
  for (const [kind, finished, running] of PIECES) {
    // By themselves, things without a name say nothing.
    if (kind === 'other' && pieces.length === 0) continue
    for (const what of kind === 'nuvro' ? commands : [counts.get(kind)])
      if (what) pieces.push(phrase(isFinished ? finished : running, what))
  }
  if (pieces.length === 0) return
  const line = `${isFinished ? '' : 'In progress · '}${pieces.join(', ')}`
  return calls.some(({ failed }) => failed) ? `Failed · ${line}` : line[0]!.toUpperCase() + line.slice(1)
}

const phrase = (words: string, what: string | number): string =>
  words.replace(/\|(.+)$/, what === 1 ? '' : '$1').replace('#', () => String(what))

function kindOfLabel(label: string): Kind {
  const words = label.trim().toLowerCase().split(/\s+/)
  const head = words.find(word => !HELPING_WORDS.has(word))
  return KIND_OF_HEAD.get(head?.split('/').at(-1) ?? '') ?? 'other'
}
