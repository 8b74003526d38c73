/** What lies in a project's folder, told without asking a model. */
import { readdir } from 'node:fs/promises'
import { basename, join } from 'node:path'

const MOST_ENTRIES = 90
const MOST_IN_A_LIST = 20
const LEVELS = 3
const LEFT_OUT = ['.git', 'node_modules']

/** Rows such as "dir src/" and "file src/main.ts". */
export async function listWorkspaceInventoryAsync(folder: string, most = MOST_ENTRIES): Promise<string[]> {
  const rows: string[] = []

  async function walk(path: string, level: number): Promise<void> {
    for (const { name, isFolder } of await entriesOf(join(folder, path), level === 0)) {
      if (rows.length >= most) return
      const entry = path + name
      rows.push(isFolder ? `dir ${entry}/` : `file ${entry}`)
      if (isFolder && level + 1 < LEVELS) await walk(`${entry}/`, level + 1)
    }
  }

  await walk('', 0)
  return rows.length < most ? rows : [...rows, `info truncated at ${most} entries`]
}

async function entriesOf(folder: string, filesFirst: boolean) {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  return entries
    .filter(({ name }) => !LEFT_OUT.includes(name))
    .map(entry => ({ name: entry.name, isFolder: entry.isDirectory() }))
    .sort((one, other) =>
      one.isFolder === other.isFolder
        ? one.name.localeCompare(other.name)
        : Number(one.isFolder === filesFirst) - Number(other.isFolder === filesFirst),
    )
}

/** The rows as an answer in a chat. */
export function formatWorkspaceInventory(folder: string, rows: readonly string[]): string {
  const pathsOf = (kind: string) =>
    rows.filter(row => row.startsWith(kind)).map(row => row.slice(kind.length))
  const [files, folders] = [pathsOf('file '), pathsOf('dir ')]
  const lists: [title: string, paths: string[]][] = [
    ['Root files', files.filter(path => !path.includes('/'))],
    ['Folders', folders.filter(path => path.indexOf('/') === path.length - 1)],
    ['Source', files.filter(path => path.startsWith('src/'))],
    ['Nuvro docs', files.filter(path => path.startsWith('nuvro/'))],
  ]
  const found = `I can see ${files.length} files and ${folders.length} folders under \`${basename(folder) || folder}\``
  return [
    `${found} (excluding \`.git\` and \`node_modules\`).`,
    ...lists
      .filter(([, paths]) => paths.length > 0)
      .flatMap(([title, paths]) => [
        '',
        `${title}:`,
        ...paths.slice(0, MOST_IN_A_LIST).map(path => `- \`${path}\``),
      ]),
  ].join('\n')
}
