import { execFile } from 'node:child_process'
import type { Machine } from '../../base/machine'

const MOST_PATHS = 1500

/** Folders below home whose name holds the query, as far as the index of macOS knows them. Never fails. */
export async function spotlightFolders(
  query: string,
  home: string,
  machine: Pick<Machine, 'platform' | 'program'>,
): Promise<string[]> {
  // These have a meaning in the expression.
  const name = query.replace(/["'\\*?\0]/g, '').trim()
  if (machine.platform !== 'darwin' || name.length < 2) return []
  const expression = `kMDItemFSName == "*${name}*"cd && kMDItemContentType == "public.folder"`
  const limits = { timeout: 5000, maxBuffer: 4 * 1024 * 1024 }
  // What a run has printed before it failed still counts.
  const output = await new Promise<string>(resolve =>
    execFile(machine.program('/usr/bin/mdfind'), ['-onlyin', home, expression], limits, (_, stdout) =>
      resolve(stdout),
    ),
  )
  return output.split('\n').filter(Boolean).slice(0, MOST_PATHS)
}
