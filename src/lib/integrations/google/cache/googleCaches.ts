import { join } from 'node:path'
import { tarquenDir } from '../../../application/dataFolder'
import type { QueueFileOperation } from '../../../base/files/fileQueue'
import type { GoogleSessionGuard } from '../sessionGuard'
import { createGoogleCacheState } from './cacheState'
import { createGoogleCalendarCache, type GoogleCalendarCache } from './calendarCache'
import { type CacheGenerations, createGoogleMailCache, type GoogleMailCache } from './mailCache'

export interface GoogleCachesNeeds {
  home: string
  guard: Pick<GoogleSessionGuard, 'cacheOwner'>
  queueFileOperation: QueueFileOperation
  now?: () => number
}

export interface GoogleCaches {
  googleMailCache: GoogleMailCache
  googleCalendarCache: GoogleCalendarCache
}

/** Both caches, with their shared state. */
export function createGoogleCaches({
  home,
  guard,
  queueFileOperation,
  now,
}: GoogleCachesNeeds): GoogleCaches {
  const state = createGoogleCacheState({
    statePath: join(tarquenDir(home), 'google-cache-events.json'),
    guard,
  })
  const INBOX_CACHE_PATH = join(tarquenDir(home), 'inbox-cache.json')
  const CURSOR_CALENDAR_CACHE_PATH = join(home, '.nuvro', 'calendar-events-cache.json')
  const storeAt = (filePath: string) => ({ state, filePath, queueFileOperation })
  return {
    googleMailCache: createGoogleMailCache(storeAt(INBOX_CACHE_PATH), now),
    googleCalendarCache: createGoogleCalendarCache(storeAt(CURSOR_CALENDAR_CACHE_PATH), now),
  }
}

export async function captureGenerations(
  mailCache: GoogleMailCache,
  calendarCache: GoogleCalendarCache,
): Promise<CacheGenerations> {
  const [mail, calendar] = await Promise.all([mailCache.snapshot(), calendarCache.snapshot()])
  return { mail, calendar }
}
