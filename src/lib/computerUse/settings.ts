/** The switch of computer use, and the apps that are always allowed. */
import type { QueueFileOperation } from '../base/files/fileQueue'
import { createJsonFile } from '../base/files/jsonFile'
import { listOf, recordOf } from '../base/json/fields'
import { isRecord } from '../base/json/json'
import { type AppName, listedIn, normalizeApp } from './apps/app'

export interface ComputerUseSettings {
  enabled: boolean
  alwaysAllowedApps: AppName[]
}

export interface SettingsStore {
  /** Never fails: what can't be read allows nothing. */
  load(): Promise<ComputerUseSettings>
  /** Changes the saved settings, which `load` may have failed to read. */
  change(work: ChangeSettings): Promise<unknown>
}

export type ChangeSettings = (settings: ComputerUseSettings) => ComputerUseSettings

export function createJsonSettingsStore(file: string, queueFileOperation: QueueFileOperation): SettingsStore {
  const empty = normalizeSettings({})
  const valueIn = (json: unknown) => (isRecord(json) ? normalizeSettings(json) : undefined)
  const stored = createJsonFile({ file, empty, valueIn, queueFileOperation, mode: 0o600 })
  return { load: () => stored.read().catch(() => empty), change: stored.change }
}

export function normalizeSettings(raw: unknown): ComputerUseSettings {
  const stored = recordOf(raw)
  const alwaysAllowedApps: AppName[] = []
  for (const app of listOf(stored.alwaysAllowedApps).map(normalizeApp))
    if (app && !listedIn(alwaysAllowedApps, app))
      alwaysAllowedApps.push({ name: app.name, bundleId: app.bundleId })
  return { enabled: stored.enabled === true, alwaysAllowedApps }
}
