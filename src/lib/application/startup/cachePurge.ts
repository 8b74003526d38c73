/**
 * Clears the browser's caches once a week and after every update, so that they neither grow for ever nor serve an old
 * version's files. Sign-ins and everything that pages have stored stay.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { DAY_MS } from '../../base/durations'
import { readJsonFields } from '../../base/files/fileProbes'
import type { LogTelemetry } from '../../telemetry/logTelemetry'

const DELAY_MS = 60_000
const PERIOD_MS = 7 * DAY_MS

export interface CachePurgeNeeds {
  app: { getVersion(): string; getPath(name: 'userData'): string }
  session: { readonly defaultSession: CachingSession }
  logTelemetry: LogTelemetry
  now?: () => number
}

interface CachingSession {
  clearCache(): Promise<unknown>
  clearCodeCaches(options: object): Promise<unknown>
}

/** A copy with a folder of its own never purges. */
export function scheduleCachePurge(needs: CachePurgeNeeds & { explicitUserDataDir: string }): void {
  if (needs.explicitUserDataDir) return
  // What failed is tried again at the next start, because the file still tells of the purge before.
  setTimeout(() => purgeCachesWhenDue(needs).catch(() => {}), DELAY_MS).unref()
}

export async function purgeCachesWhenDue({ app, session, logTelemetry, now = Date.now }: CachePurgeNeeds) {
  const file = join(app.getPath('userData'), 'cache-purge.json')
  const version = app.getVersion()
  const { lastCachePurgeMs, lastVersion } = await readJsonFields(file)
  const last = Number(lastCachePurgeMs) || 0
  if (lastVersion === version && now() - last < PERIOD_MS) return

  await session.defaultSession.clearCache()
  await session.defaultSession.clearCodeCaches({})
  await writeFile(file, JSON.stringify({ lastCachePurgeMs: now(), lastVersion: version }))
  logTelemetry('cache_purge', { first: last === 0, versionChanged: last !== 0 && lastVersion !== version })
}
