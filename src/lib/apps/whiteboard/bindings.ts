/** Which page of the library a project shows: one file per project that has chosen a page. */
import { mkdir } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import { readJsonStrict } from '../../base/files/strictJson'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { recordOf } from '../../base/json/fields'
import { sha256 } from '../../base/sha256'
import { normalizePage } from './pageNames'

export type PindrellBindings = ReturnType<typeof createPindrellBindings>

export function createPindrellBindings({ directory }: { directory: string }) {
  function fileOf(projectPath: string): string {
    if (!isAbsolute(projectPath)) throw new Error('Open a local project first.')
    return join(directory, `${sha256(projectPath)}.json`)
  }

  return {
    /** Fails for an unreadable file: showing the default page would look like lost work. */
    async get(projectPath: string, defaultPage: string): Promise<string> {
      const file = fileOf(projectPath)
      const stored = await readJsonStrict(file)
      if (!stored.ok)
        throw new Error(`This project’s page choice can’t be read from ${file}: ${stored.error}`)
      return normalizePage(stored.missing ? defaultPage : recordOf(stored.json).page)
    },

    async set(projectPath: string, name: unknown): Promise<string> {
      const page = normalizePage(name)
      const file = fileOf(projectPath)
      await mkdir(directory, { recursive: true, mode: 0o700 })
      await writeFileAtomic(file, `${JSON.stringify({ page })}\n`, { mode: 0o600 })
      return page
    },
  }
}
