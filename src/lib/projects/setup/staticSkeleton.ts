import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { ensureTaskProjection, taskProjectionPath } from '../../tasks/projection/taskProjection'
import { mkdir, writeFile } from '../ownFiles'
import { leadsOutside } from '../ownFolders'
import { SETUP_DIRS, setupFiles } from './skeleton'

/**
 * Creates what is missing of a project's skeleton and answers the files that it wrote. What is there stays as it is, and so
 * does what a link has moved out of the project: the person can still open it.
 */
export async function layStaticSkeleton(projectPath: string, setupVersion: string): Promise<string[]> {
  for (const folder of SETUP_DIRS) {
    const path = join(projectPath, folder)
    if (!(await leadsOutside(path))) await mkdir(path, { recursive: true })
  }
  const created: string[] = []
  for (const [file, text] of setupFiles(setupVersion)) {
    const path = join(projectPath, file)
    if (!(await leadsOutside(path)) && (await writeFileIfMissing(path, text))) created.push(path)
  }
  const hasOwnTasks = !(await leadsOutside(taskProjectionPath(projectPath)))
  return hasOwnTasks ? [...created, ...addMissingTaskProjection(projectPath)] : created
}

export function addMissingTaskProjection(projectPath: string): string[] {
  const path = taskProjectionPath(projectPath)
  if (existsSync(path)) return []
  ensureTaskProjection(projectPath)
  return [path]
}

/** Another installation may run at the same time: the file system decides who creates the file. */
async function writeFileIfMissing(path: string, text: string): Promise<boolean> {
  try {
    await writeFile(path, text, { flag: 'wx' })
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false
    throw error
  }
}
