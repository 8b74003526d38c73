import { capitalizeLabel } from '../../../../lib/base/text/capitalizeLabel'
import { lineStart } from '../../../../lib/base/text/plainText'

/** A message that begins with a slash word asks for a skill, or for one of the application's own commands. */
export interface SlashCommand {
  name: string
  description: string
}

export const BUILT_IN_COMMANDS: readonly SlashCommand[] = [
  { name: 'goal', description: 'Start a goal with the selected local engine' },
  { name: 'plan', description: 'Toggle read-only plan mode for this thread' },
  { name: 'undo', description: 'Rewind workspace files to before the last turn' },
  { name: 'sessions', description: 'List saved qv CLI sessions for this workspace' },
  { name: 'app', description: 'Open or work an app beside this chat' },
]

/** These go out as they are: the chat acts on them itself. */
export const RESERVED_SLASH_WORDS: ReadonlySet<string> = new Set([
  'goal',
  'fix',
  'stop',
  'who',
  'team',
  'hello',
  'hi',
  'hey',
  'org',
  'orgchart',
  'roster',
])

const LONGEST_DESCRIPTION = 120

export function parseSlashSkillName(text: string): string | undefined {
  const name = /^\/([\w:/-]+)(?:\s|$)/.exec(text.trim())?.[1]
  return name && !RESERVED_SLASH_WORDS.has(name.toLowerCase()) ? name : undefined
}

/** What is typed of a slash word as long as nothing follows it. */
export const slashQuery = (text: string): string | undefined => /^\/([\w:/-]*)$/.exec(text)?.[1]

export interface InvokedSkill {
  name: string
  /** Its file: what the skill mentions lies beside it. */
  path: string
  content: string
}

export const buildInvokedSkillPrompt = ({ name, path, content }: InvokedSkill, text: string): string =>
  [
    `The user explicitly invoked the ${name} skill. Apply the following skill instructions to their request. Resolve supporting references relative to the source file: ${path}`,
    `<invoked_skill>\n${content}\n</invoked_skill>`,
    `User request:\n${text.trim()}`,
  ].join('\n\n')

/** `goal` first, then by name. */
export function matchingCommands(commands: readonly SlashCommand[], query: string): SlashCommand[] {
  // The loaded list may describe a built-in command anew.
  const byName = new Map(commands.map(command => [command.name, command]))
  return [...byName.values()]
    .filter(({ name }) => name.toLowerCase().includes(query.toLowerCase()))
    .sort((a, b) => Number(b.name === 'goal') - Number(a.name === 'goal') || a.name.localeCompare(b.name))
}

/** Descriptions come from many hands. */
export function sentenceCaseLine(text: string): string {
  const line = lineStart(text, LONGEST_DESCRIPTION)
  const isShouted = line === line.toUpperCase() && line !== line.toLowerCase()
  return isShouted ? line.charAt(0) + line.slice(1).toLowerCase() : capitalizeLabel(line)
}
