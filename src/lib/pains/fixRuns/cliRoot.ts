import { realpath } from 'node:fs/promises'
import { basename, dirname } from 'node:path'

/** The installation folder of the command-line tool, found from its program or a link to it. */
export async function cliRootOf(program: string): Promise<string> {
  const folder = dirname(await realpath(program))
  return basename(folder) === 'bin' ? dirname(folder) : folder
}
