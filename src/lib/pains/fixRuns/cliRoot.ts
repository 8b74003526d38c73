import { realpath } from 'node:fs/promises'
import { basename, dirname } from 'node:path'

/** The folder in which the command-line tool is installed, from its program or a link to that. */
export async function cliRootOf(program: string): Promise<string> {
  const folder = dirname(await realpath(program))
  return basename(folder) === 'bin' ? dirname(folder) : folder
}
