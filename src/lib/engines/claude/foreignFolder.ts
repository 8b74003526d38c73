/**
 * Claude Code in a folder that the person doesn't trust. It leaves out the settings that came with the folder, and with
 * them the notes that people keep for it there. Those are only texts, so it gets them from us.
 */
import { realpath } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { guardedRead } from '../../base/files/guardedRead'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import { cutText } from '../../base/text/plainText'
import { settingsFor } from '../../security/folderTrust/folderWishes'

const NOTES = ['CLAUDE.md', '.claude/CLAUDE.md', 'CLAUDE.local.md']
const TOOL_SERVERS = '.mcp.json'
const LONGEST_NOTE = 2 ** 18
/** The system limits the length of an argument. */
const LONGEST_NOTES = 30_000
const DEEPEST_MENTION = 5

export interface ForeignFolder {
  notes: string
  /** Then the person's own tool servers stay out too: Claude can't tell them apart. */
  hasToolServers: boolean
}

/** Before it answers, Claude has git look at the folder. That git heeds no variable of ours, and runs filters. */
export const NO_GIT_STATUS = { CLAUDE_CODE_DISABLE_GIT_INSTRUCTIONS: '1' }

/** For the runs that need nothing of the folder in which they work. */
export const OWN_SETTINGS_ONLY = ['--setting-sources', 'user', '--strict-mcp-config']

/** Null stands for a folder that the person trusts. */
export function folderArguments(foreign: ForeignFolder | null, persona = ''): string[] {
  // Claude heeds only the last such option.
  const system = [persona, foreign?.notes].filter(Boolean).join('\n\n')
  return [
    ...(system ? ['--append-system-prompt', system] : []),
    ...(foreign ? ['--setting-sources', 'user'] : []),
    ...(foreign?.hasToolServers ? ['--strict-mcp-config'] : []),
  ]
}

/** As options for a session of Claude's adapter. */
export const foreignFolderOptions = ({ notes, hasToolServers }: ForeignFolder) => ({
  settingSources: ['user'],
  ...(hasToolServers && { strictMcpConfig: true }),
  ...(notes && { systemPrompt: { type: 'preset', preset: 'claude_code', append: notes } }),
})

export async function readForeignFolder(folder: string): Promise<ForeignFolder> {
  const [notes, toolServers] = await Promise.all([notesIn(folder), settingsFor(folder, [TOOL_SERVERS])])
  return { notes, hasToolServers: toolServers.length > 0 }
}

/** The folder itself, and all in which it lies: Claude looks there too. */
function foldersAbove(folder: string): string[] {
  const path = resolve(folder)
  return dirname(path) === path ? [path] : [path, ...foldersAbove(dirname(path))]
}

/** Only the folder's own files are read, wherever links or mentions lead. */
async function notesIn(folder: string): Promise<string> {
  const root = await realpath(folder)
  const readPaths = new Set<string>()

  /** With the files that a note mentions, such as "@docs/style.md". */
  async function read(named: string, level = 0): Promise<string[]> {
    const path = await realpath(named).catch(() => '')
    if (!pathIsUnder(path, root) || readPaths.has(path) || level > DEEPEST_MENTION) return []
    readPaths.add(path)
    const text = await noteAt(path)
    const mentions = [...text.matchAll(/(?:^|\s)@([\w./-]*\w)/g)].map(([, name = '']) =>
      join(dirname(path), name),
    )
    const mentioned: string[] = []
    for (const mention of mentions) mentioned.push(...(await read(mention, level + 1)))
    return [text, ...mentioned]
  }

  // Notes above the folder hold, too; files that they mention lie outside.
  const above = foldersAbove(dirname(root)).reverse()
  const notes = await Promise.all(above.map(folder => noteAt(join(folder, 'CLAUDE.md'))))
  for (const name of NOTES) notes.push(...(await read(join(root, name))))
  return cutText(notes.filter(Boolean).join('\n\n'), LONGEST_NOTES)
}

export async function noteAt(path: string): Promise<string> {
  const text = await guardedRead(path, LONGEST_NOTE).then(String, () => '')
  return text.trim() && `Notes in ${path}:\n\n${text.trim()}`
}
