/** The switch of computer use, and the apps that are always allowed. */
import { mkdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { createKeyedQueue } from '../base/async/keyedQueue'
import { readTextOrEmpty } from '../base/files/fileProbes'
import { writeFileAtomic } from '../base/files/writeFileAtomic'
import { listOf, recordOf } from '../base/json/fields'
import { jsonOf } from '../base/json/json'
import { type AppName, listedIn, normalizeApp } from './apps/app'

export interface ComputerUseSettings {
  enabled: boolean
  alwaysAllowedApps: AppName[]
}

export interface SettingsStore {
  /** Never fails: what can't be read allows nothing. */
  load(): Promise<ComputerUseSettings>
  save(settings: ComputerUseSettings): Promise<void>
}

export function createJsonSettingsStore(file: string): SettingsStore {
  const inOrder = createKeyedQueue()
  return {
    load: async () => normalizeSettings(jsonOf(await readTextOrEmpty(file))),
    save: settings =>
      inOrder(file, async () => {
        await mkdir(dirname(file), { recursive: true })
        await writeFileAtomic(file, `${JSON.stringify(settings, null, 2)}\n`, { mode: 0o600 })
      }),
  }
}

export function normalizeSettings(raw: unknown): ComputerUseSettings {
  const stored = recordOf(raw)
  const alwaysAllowedApps: AppName[] = []
  for (const app of listOf(stored.alwaysAllowedApps).map(normalizeApp))
    if (app && !listedIn(alwaysAllowedApps, app))
      alwaysAllowedApps.push({ name: app.name, bundleId: app.bundleId })
  return { enabled: stored.enabled === true, alwaysAllowedApps }
}
