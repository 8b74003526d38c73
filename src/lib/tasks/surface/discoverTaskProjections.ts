/** Finds the tasks of folders that need not be projects. What can't be read on the way is passed over. */
import { realpath } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { DiscoveredTasks } from '../../../types'
import { readdir } from '../../projects/ownFiles'
import { readProjectionForSurface } from './readProjectionForSurface'

const DEEPEST = 4
const MOST_PROJECTS = 80
const SKIPPED = /^(\..*|node_modules|dist|build|release|Library)$/

export async function discoverTaskProjections(roots: string[]): Promise<DiscoveredTasks[]> {
  const found: DiscoveredTasks[] = []

  async function walk(path: string, depth: number) {
    if (found.length >= MOST_PROJECTS) return
    const { projection } = await readProjectionForSurface(path)
    if (projection) {
      const id = `discovered:${Buffer.from(path).toString('base64url')}`
      found.push({ project: { id, name: basename(path), path, addedAt: 0 }, projection })
    } else if (depth < DEEPEST) {
      for (const entry of await readdir(path, { withFileTypes: true }).catch(() => []))
        if (entry.isDirectory() && !SKIPPED.test(entry.name)) await walk(join(path, entry.name), depth + 1)
    }
  }

  // Below the roots no link is followed, but one root may be a link to another.
  const walked = new Set<string>()
  for (const root of roots) {
    const real = await realpath(root).catch(() => null)
    if (!real || walked.has(real)) continue
    walked.add(real)
    await walk(root, 0)
  }
  return found
}
