/** One file for each backend, account and project. It is no cache but the only record of the jobs that were sent. */
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { OrbCloudJob, OrbComputerSetting } from '../../../types'
import { readJsonStrict } from '../../base/files/strictJson'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { listOf, recordOf } from '../../base/json/fields'
import { sha256 } from '../../base/sha256'

export type SettingFiles = ReturnType<typeof createSettingFiles>

export function createSettingFiles(folder: string) {
  const fileOf = (key: string) => join(folder, `${sha256(key)}.json`)
  return {
    /** Rejects for an unreadable file, so that nothing overwrites it. */
    async read(key: string): Promise<OrbComputerSetting> {
      const file = await readJsonStrict(fileOf(key))
      if (!file.ok) throw new Error(file.error)
      const stored = recordOf(file.json)
      const target = stored.target === 'cloud' ? 'cloud' : 'this-mac'
      return { ...stored, target, jobs: listOf<OrbCloudJob>(stored.jobs) }
    },

    async write(key: string, setting: OrbComputerSetting): Promise<void> {
      await mkdir(folder, { recursive: true })
      await writeFileAtomic(fileOf(key), JSON.stringify(setting), { mode: 0o600 })
    },
  }
}
