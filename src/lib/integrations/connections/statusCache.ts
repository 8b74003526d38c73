/**
 * The last known status of the person's integrations, in memory and on the disk, so that a chat can start without
 * asking the backend. It belongs to one sign-in, identified by a hash.
 */
import { join } from 'node:path'
import type { MainConfig } from '../../account/configuration'
import { tarquenDir } from '../../application/dataFolder'
import { readTextOrEmpty } from '../../base/files/fileProbes'
import type { QueueFileWrite } from '../../base/files/fileQueue'
import { numberOf, recordOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import { sha256 } from '../../base/sha256'

export const INTEGRATIONS_STATUS_TIMEOUT_MS = 15_000

type SignIn = Pick<MainConfig, 'backendUrl' | 'authToken'>

export type IntegrationsStatus = Record<string, unknown>

export interface KnownStatus {
  status: IntegrationsStatus
  fetchedAt: number
}

export interface IntegrationsStatusCache {
  /** The hashed sign-in; empty while no status is known. */
  key: string
  status: IntegrationsStatus | null
  fetchedAt: number
  /** Rises with every write. Readers of the file compare it before and after, so that an older status never wins. */
  revision: number
}

export interface IntegrationsStatusNeeds {
  home: string
  queueFileWrite: QueueFileWrite
  now?: () => number
}

export type IntegrationsStatusStore = ReturnType<typeof createIntegrationsStatusCache>

export function createIntegrationsStatusCache(needs: IntegrationsStatusNeeds) {
  const { home, queueFileWrite, now = Date.now } = needs
  const INTEGRATIONS_STATUS_FILE = join(tarquenDir(home), 'integrations-status.json')
  const integrationsStatusCache: IntegrationsStatusCache = {
    key: '',
    status: null,
    fetchedAt: 0,
    revision: 0,
  }

  function remembered(id: string): KnownStatus | null {
    const { key, status, fetchedAt } = integrationsStatusCache
    return key === id && status ? { status, fetchedAt } : null
  }

  /** From memory, else from the disk. Null if neither has a status for this sign-in. */
  async function readIntegrationsStatusCacheAsync(rawKey: string): Promise<KnownStatus | null> {
    const id = integrationsStatusCacheId(rawKey)
    if (remembered(id)) return remembered(id)
    const { revision } = integrationsStatusCache
    const saved = await readTextOrEmpty(INTEGRATIONS_STATUS_FILE)
    const { key, status, fetchedAt } = recordOf(jsonOf(saved))
    if (revision === integrationsStatusCache.revision && key === id && isRecord(status))
      Object.assign(integrationsStatusCache, { key, status, fetchedAt: numberOf(fetchedAt) ?? 0 })
    return remembered(id)
  }

  return {
    INTEGRATIONS_STATUS_FILE,
    integrationsStatusCache,

    readIntegrationsStatusCacheAsync,

    /** Whether a service was connected at the backend's last answer. Null if unknown. */
    async integrationConnectedHint(name: string, signIn: SignIn): Promise<boolean | null> {
      const value = (await readIntegrationsStatusCacheAsync(rawKeyOf(signIn)))?.status[name]
      const connected = isRecord(value) ? value.connected : value
      return typeof connected === 'boolean' ? connected : null
    },

    /** This sign-in's status in memory. */
    remembered: (rawKey: string) => remembered(integrationsStatusCacheId(rawKey)),

    /** Updates memory at once, and the disk later. */
    writeIntegrationsStatusCache(key: string, status: IntegrationsStatus, fetchedAt = now()): void {
      const entry = { key: integrationsStatusCacheId(key), status, fetchedAt }
      Object.assign(integrationsStatusCache, entry)
      integrationsStatusCache.revision++
      void queueFileWrite(INTEGRATIONS_STATUS_FILE, JSON.stringify(entry, null, 2))
    },
  }
}

/** Contains the token, so it never leaves memory. */
export const rawKeyOf = ({ backendUrl, authToken }: SignIn) => `${backendUrl}|${authToken}`

/** Leaves a hashed key unchanged. */
export function integrationsStatusCacheId(key: string): string {
  if (!key || key.startsWith('sha256:')) return key
  return `sha256:${sha256(key)}`
}
