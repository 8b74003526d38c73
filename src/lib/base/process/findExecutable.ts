import { constants } from 'node:fs'
import { access, stat } from 'node:fs/promises'
import { delimiter, join } from 'node:path'
import type { AgentPathEnv } from './agentPathEnv'

/** Finds a program by its name where a started program would find it; empty text when it isn't there. */
export const createExecutableSearch =
  (agentPathEnv: AgentPathEnv) =>
  (name: string): Promise<string> =>
    first(pathsOnPath(agentPathEnv(), name), async path => {
      await access(path, constants.X_OK)
      return isFile(path)
    })

/** Where a program of this name may lie, the folder that comes first in the PATH first. */
export const pathsOnPath = ({ PATH = '' }: NodeJS.ProcessEnv, name: string): string[] =>
  PATH.split(delimiter)
    .filter(Boolean)
    .map(folder => join(folder, name))

/** The first of the paths that is a regular file; empty text when none is. */
export const firstExistingFileAsync = (candidates: string[]): Promise<string> => first(candidates, isFile)

const isFile = async (path: string) => (await stat(path)).isFile()

async function first(paths: string[], qualifies: (path: string) => Promise<boolean>): Promise<string> {
  for (const path of paths) {
    if (await qualifies(path).catch(() => false)) return path
  }
  return ''
}
