import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

export function writeTree(folder: string, files: Record<string, string | Buffer>): void {
  mkdirSync(folder, { recursive: true })
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true })
    writeFileSync(join(folder, path), content)
  }
}

/** The paths of the files that a person sees in a folder. */
export function pathsIn(folder: string, prefix = ''): string[] {
  if (!existsSync(folder)) return []
  return readdirSync(folder, { withFileTypes: true }).flatMap(entry => {
    if (/^\.(git|nuvro-cloud)$|\.nuvro-part$/.test(entry.name)) return []
    if (entry.isDirectory()) return pathsIn(join(folder, entry.name), `${prefix}${entry.name}/`)
    return entry.isFile() ? prefix + entry.name : []
  })
}

export const readTree = (folder: string): Record<string, string> =>
  Object.fromEntries(pathsIn(folder).map(path => [path, readFileSync(join(folder, path), 'utf8')]))
