/** Which members and features a project has a folder for, and what lies in it. What can't be listed is empty. */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { NuvroFileSummary } from '../../../types'
import { readdir } from '../../projects/ownFiles'

const LISTED_FIRST = ['MEMBER.md', 'MISSION.md', 'now.md', 'logs']

export async function listProjectNuvroDirs(root: string, subFolder: string): Promise<string[]> {
  const entries = root ? await entriesOf(join(root, 'nuvro', subFolder)) : []
  return entries
    .filter(entry => entry.isDirectory() && !entry.name.startsWith('_'))
    .map(({ name }) => name)
    .sort()
}

export async function listProjectMemberFileSummaries(
  root: string,
  slug: string,
): Promise<NuvroFileSummary[]> {
  const files = await listFileSummaries(join(root, 'nuvro', 'team', slug))
  return files.sort((a, b) => rankOf(a.name) - rankOf(b.name))
}

export const listProjectFeatureFileSummaries = (root: string, slug: string): Promise<NuvroFileSummary[]> =>
  listFileSummaries(join(root, 'nuvro', 'features', slug))

/** Folders first, then by name. */
async function listFileSummaries(folder: string): Promise<NuvroFileSummary[]> {
  const files = await Promise.all(
    (await entriesOf(folder)).map(async entry => {
      const path = join(folder, entry.name)
      const found = await stat(path).catch(() => undefined)
      return { name: entry.name, path, isDir: entry.isDirectory(), updatedAt: found?.mtimeMs }
    }),
  )
  return files.sort((a, b) => Number(b.isDir) - Number(a.isDir) || a.name.localeCompare(b.name))
}

const entriesOf = async (folder: string) =>
  (await readdir(folder, { withFileTypes: true }).catch(() => [])).filter(({ name }) => !name.startsWith('.'))

const rankOf = (name: string) =>
  LISTED_FIRST.includes(name) ? LISTED_FIRST.indexOf(name) : LISTED_FIRST.length
