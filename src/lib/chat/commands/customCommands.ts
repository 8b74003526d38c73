/**
 * Slash commands written as markdown files. A trusted project's commands replace the person's of the same name; else
 * the person's win.
 */
import { readdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { readTextOrEmpty } from '../../base/files/fileProbes'
import { readsOutside } from '../../base/files/outside'
import { sortedBy } from '../../base/lists'
import { readFrontMatter } from '../../base/text/frontMatter'
import { settingsFolders } from '../../engines/qv/settingsFolders'
import type { FolderTrust } from '../../security/folderTrust/folderTrust'

export interface CustomCommand {
  name: string
  description: string
  template: string
  source: string
  file: string
}

export interface CommandPlaces {
  homeDir: string
  isTrusted: FolderTrust['isTrusted']
}

export async function listCustomSlashCommands(cwd: string, { homeDir, isTrusted }: CommandPlaces) {
  const byName = new Map<string, CustomCommand>()
  const folders = await settingsFolders(cwd, homeDir)
  const strongest = (await isTrusted(cwd)) ? 'project:' : 'user:'
  for (const { folder, source } of sortedBy(folders, ({ source }) => Number(source.startsWith(strongest)))) {
    const commands = join(folder, 'commands')
    // The person's commands may lie anywhere.
    if (source.startsWith('project') && (await readsOutside(commands, dirname(folder)))) continue
    for (const command of await commandsIn(commands, source)) byName.set(command.name, command)
  }
  return [...byName.values()].sort(byTheirName)
}

export async function readCustomSlashCommand(cwd: string, name: string, places: CommandPlaces) {
  const asked = name.replace(/^\//, '').trim().toLowerCase()
  return (await listCustomSlashCommands(cwd, places)).find(command => command.name === asked) ?? null
}

/** What can't be read is left out, and so are links. */
async function commandsIn(folder: string, source: string, prefix = ''): Promise<CustomCommand[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const commands: CustomCommand[] = []
  for (const entry of entries.sort(byTheirName)) {
    const file = join(folder, entry.name)
    const lowerCase = entry.name.toLowerCase()
    if (entry.isDirectory()) commands.push(...(await commandsIn(file, source, `${prefix}${lowerCase}:`)))
    if (!entry.isFile() || !lowerCase.endsWith('.md')) continue
    const stem = lowerCase
      .slice(0, -3)
      .trim()
      .replace(/[^\w.-]/g, '-')
    const name = prefix + stem
    const { description, template } = parseCommand(await readTextOrEmpty(file))
    if (stem && template)
      commands.push({ name, description: description || `Run ${name}`, template, source, file })
  }
  return commands
}

function parseCommand(text: string) {
  const { block, body } = readFrontMatter(text.replaceAll('\r\n', '\n').trim())
  const template = body.trim()
  const given = /^description *:(.*)$/im
    .exec(block ?? '')?.[1]
    ?.trim()
    .replace(/^["']|["']$/g, '')
  const firstLine = template
    .split('\n', 1)[0]!
    .replace(/^#+\s*/, '')
    .trim()
  return { template, description: given || firstLine.slice(0, 80) }
}

const byTheirName = (a: { name: string }, b: { name: string }) => a.name.localeCompare(b.name)
