import { basename, relative, resolve } from 'node:path'
import { readsOutside } from '../base/files/outside'
import { pathIsUnder } from '../base/files/pathIsUnder'
import { readJsonFileAsync } from './ownFiles'
import { isOwnFileOf } from './ownFolders'

/** The value of a JSON file in a project; null when there is none, or the path leads out of the project. */
export async function readProjectJson(projectRoot: string, path: string): Promise<unknown> {
  const file = resolve(projectRoot, path)
  if (!pathIsUnder(file, projectRoot)) return null
  const strays = (await readsOutside(file, projectRoot)) && !(await isOwnFileOf(projectRoot, file))
  return strays ? null : readJsonFileAsync(file)
}

/** A path as it is shown within its project; empty for one that leads out of it. */
export function relativeProjectPath(projectRoot: string, path: string): string {
  const file = resolve(projectRoot, path)
  if (!path || !pathIsUnder(file, projectRoot)) return ''
  return relative(projectRoot, file) || basename(file)
}
