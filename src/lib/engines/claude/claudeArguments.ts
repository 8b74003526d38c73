/** What Claude Code is started with. */
import { randomUUID } from 'node:crypto'
import type { McpServer } from '../neighbours'
import { type ForeignFolder, folderArguments } from './foreignFolder'

/** Linux takes 128 KiB for one argument. */
const LONGEST_ARGUMENT = 100_000

export interface ClaudeSession {
  model: string | null
  /** The session to go on with. */
  resume: string | null
  /** What Claude is told about its role. */
  persona: string
  /** Null in a folder that the person trusts. */
  foreignFolder: ForeignFolder | null
  /** Arguments that give it the browser beside the chat. */
  browserTools: string[]
}

/** Claude's result holds only the last message of a turn: all others come in pieces, or not at all. */
const STREAMED = ['--output-format', 'stream-json', '--verbose', '--include-partial-messages']

/** One record at the end, also where the person's own settings have Claude print all that it does: that comes as a list. */
export const ONE_RECORD = ['--output-format', 'json', '--settings', '{"verbose":false}']

/** One turn, which may change files. */
export const oneShotArguments = (message: string, session: ClaudeSession) =>
  withMessage(message, [
    ...STREAMED,
    ...['--permission-mode', 'bypassPermissions'],
    ...sessionArguments(session),
  ])

/** One turn that only reads, and of which Claude keeps nothing. */
export const readOnlyArguments = (message: string, model: string | null) =>
  withMessage(message, [
    ...STREAMED,
    ...['--permission-mode', 'plan'],
    ...['--tools', 'Read,Glob,Grep'],
    ...['--strict-mcp-config', '--mcp-config', JSON.stringify({ mcpServers: {} })],
    ...['--setting-sources', ''],
    '--disable-slash-commands',
    '--no-session-persistence',
    ...modelArguments(model),
  ])

/** A process that waits for messages on its standard input. */
export const warmArguments = (session: ClaudeSession): string[] => [
  '-p',
  ...['--input-format', 'stream-json'],
  ...STREAMED,
  ...['--permission-mode', 'bypassPermissions'],
  ...sessionArguments(session),
]

/** A message for a warm process, which reports by `uuid` what becomes of it. */
export const userFrame = (text: string) => ({
  type: 'user',
  uuid: randomUUID(),
  message: { role: 'user', content: [{ type: 'text', text }] },
})

export function browserToolArguments(servers: McpServer[]): string[] {
  if (servers.length === 0) return []
  const entries = servers.map(({ name, command, args, env }) => [
    name,
    { command, args, env: Object.fromEntries(env.map(({ name, value }) => [name, value])) },
  ])
  return ['--mcp-config', JSON.stringify({ mcpServers: Object.fromEntries(entries) })]
}

/** A message that no argument can hold goes through the standard input. */
export function withMessage(message: string, options: string[]): { args: string[]; input?: string } {
  const fits = Buffer.byteLength(message) <= LONGEST_ARGUMENT && !message.includes('\0')
  if (!fits) return { args: ['-p', ...options], input: message }
  // Claude would take words that begin with a dash for an option.
  return { args: ['-p', message.startsWith('-') ? `\n${message}` : message, ...options] }
}

const sessionArguments = ({ persona, foreignFolder, browserTools, resume, model }: ClaudeSession) => [
  ...folderArguments(foreignFolder, persona),
  ...browserTools,
  ...(resume ? ['--resume', resume] : []),
  ...modelArguments(model),
]

const modelArguments = (model: string | null) => (model ? ['--model', model] : [])
