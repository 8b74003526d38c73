import { realpath } from 'node:fs/promises'
import type { Project } from '../../types'
import { folderOf } from './projectPaths'

/** The first project whose folder is this one, links followed. */
export async function projectForMemberRoot(
  projects: readonly Project[],
  root: string,
): Promise<Project | null> {
  const real = (folder: string | null) => folder && realpath(folder).catch(() => folder)
  const wanted = await real(root)
  for (const project of projects) if (wanted && (await real(folderOf(project))) === wanted) return project
  return null
}
