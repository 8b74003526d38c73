import { readdir } from 'node:fs/promises'
import { join } from 'node:path'

/** The JSON files in and below a folder, at most `limit` of them. Hidden files, links and unreadable folders are left out. */
export async function walkJsonFiles(root: string, limit = 500): Promise<string[]> {
  const files: string[] = []
  const folders = [root]
  while (folders.length > 0) {
    const folder = folders.pop()!
    for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      if (files.length >= limit) return files
      if (entry.name.startsWith('.')) continue
      const path = join(folder, entry.name)
      if (entry.isDirectory()) folders.push(path)
      else if (entry.isFile() && entry.name.endsWith('.json')) files.push(path)
    }
  }
  return files
}
