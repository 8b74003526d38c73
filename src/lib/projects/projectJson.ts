import { readFile } from 'node:fs/promises'
import { basename, relative, resolve } from 'node:path'
import { pathIsUnder } from '../base/files/pathIsUnder'
import { jsonOf } from '../base/json/json'

/** The value of a JSON file in a project; null when there is none, or the path leads out of the project. */
export async function readProjectJson(projectRoot: string, path: string): Promise<unknown> {
  const file = resolve(projectRoot, path)
  if (!pathIsUnder(file, projectRoot)) return null
  return jsonOf(await readFile(file, 'utf8').catch(() => '')) ?? null
}

/** A path as it is shown within its project; empty for one that leads out of it. */
export function relativeProjectPath(projectRoot: string, path: string): string {
  const file = resolve(projectRoot, path)
  if (!path || !pathIsUnder(file, projectRoot)) return ''
  return relative(projectRoot, file) || basename(file)
}
