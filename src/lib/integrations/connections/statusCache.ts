/**
 * The last known status of the person's integrations, in memory and on the disk, so that a chat can start without
 * asking the backend. It belongs to one sign-in, of which only a hash is kept.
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
  /** The hashed sign-in; empty as long as nothing is known. */
  key: string
  status: IntegrationsStatus | null
  fetchedAt: number
  /** Rises with every write. Whoever reads the file compares it before and after: an older status must not win. */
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

  /** From memory, else from the disk. Null when neither knows this sign-in. */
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

    /** Whether an integration was connected when the backend was last asked. Null when that isn't known. */
    async integrationConnectedHint(name: string, signIn: SignIn): Promise<boolean | null> {
      const value = (await readIntegrationsStatusCacheAsync(rawKeyOf(signIn)))?.status[name]
      const connected = isRecord(value) ? value.connected : value
      return typeof connected === 'boolean' ? connected : null
    },

    /** What memory holds for this sign-in at this very moment. */
    remembered: (rawKey: string) => remembered(integrationsStatusCacheId(rawKey)),

    /** Known to everybody at once; the disk follows. */
    writeIntegrationsStatusCache(key: string, status: IntegrationsStatus, fetchedAt = now()): void {
      const entry = { key: integrationsStatusCacheId(key), status, fetchedAt }
      Object.assign(integrationsStatusCache, entry)
      integrationsStatusCache.revision++
      void queueFileWrite(INTEGRATIONS_STATUS_FILE, JSON.stringify(entry, null, 2))
    },
  }
}

/** It holds the token, so it never leaves memory. */
export const rawKeyOf = ({ backendUrl, authToken }: SignIn) => `${backendUrl}|${authToken}`

/** A key that is hashed already stays as it is. */
export function integrationsStatusCacheId(key: string): string {
  if (!key || key.startsWith('sha256:')) return key
  return `sha256:${sha256(key)}`
}
