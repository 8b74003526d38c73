import { readFile } from 'node:fs/promises'
import { resolve } from 'node:path'
import { pathIsUnder } from '../base/files/pathIsUnder'
import { jsonOf } from '../base/json/json'

/** The value of a JSON file in a project; null when there is none, or the path leads out of the project. */
export async function readProjectJson(projectRoot: string, path: string): Promise<unknown> {
  const file = resolve(projectRoot, path)
  if (!pathIsUnder(file, projectRoot)) return null
  return jsonOf(await readFile(file, 'utf8').catch(() => '')) ?? null
}
