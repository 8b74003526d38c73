import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { pathExistsAsync } from '../../base/files/fileProbes'
import { ensureTaskProjection, taskProjectionPath } from '../../tasks/projection/taskProjection'
import { mkdir, writeFile } from '../ownFiles'
import { leadsOutside } from '../ownFolders'
import { SETUP_DIRS, setupFiles } from './skeleton'

/**
 * Creates what is missing of a project's skeleton and answers the files that it wrote. What is there stays as it is, and so
 * does what a link has moved out of the project: the person can still open it.
 */
export async function layStaticSkeleton(projectPath: string, setupVersion: string): Promise<string[]> {
  const files = setupFiles(setupVersion).map(([file, text]) => [join(projectPath, file), text] as const)
  const folders = SETUP_DIRS.map(folder => join(projectPath, folder))
  const tasks = taskProjectionPath(projectPath)
  // Most programs that the application starts have this done in its data folder first, where nothing is missing.
  const missing = await missingOf([...folders, ...files.map(([path]) => path), tasks])
  const mayBeMade = async (path: string) => missing.has(path) && !(await leadsOutside(path))

  for (const folder of folders) if (await mayBeMade(folder)) await mkdir(folder, { recursive: true })
  const created: string[] = []
  for (const [path, text] of files)
    if ((await mayBeMade(path)) && (await writeFileIfMissing(path, text))) created.push(path)
  return (await mayBeMade(tasks)) ? [...created, ...addMissingTaskProjection(projectPath)] : created
}

async function missingOf(paths: string[]): Promise<Set<string>> {
  const isThere = await Promise.all(paths.map(pathExistsAsync))
  return new Set(paths.filter((_, index) => !isThere[index]))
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
