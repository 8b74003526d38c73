import { appendFile, cp, readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { linesOf } from '../speechText'

/**
 * Copies what earlier releases kept elsewhere, so that a day's transcript isn't split in two. Nothing is moved, and a
 * second run adds nothing. Never fails: the next start of the application retries what couldn't be copied.
 */
export async function migrateLegacyRoot(legacyRoot: string | undefined, nightRoot: string): Promise<void> {
  if (!legacyRoot || legacyRoot === nightRoot) return
  for (const name of await readdir(legacyRoot).catch(() => []))
    await merge(join(legacyRoot, name), join(nightRoot, name)).catch(() => {})
}

async function merge(old: string, present: string): Promise<void> {
  await cp(old, present, { recursive: true, force: false })
  const transcriptIn = (folder: string) => readFile(join(folder, 'live.md'), 'utf8')
  const [before, now] = await Promise.all([transcriptIn(old), transcriptIn(present)])
  const known = new Set(now.split('\n'))
  const missing = linesOf(before).filter(line => !known.has(line))
  const gap = now && !now.endsWith('\n') ? '\n' : ''
  if (missing.length > 0) await appendFile(join(present, 'live.md'), `${gap}${missing.join('\n')}\n`)
}
