import { useSyncExternalStore } from 'react'

export type ConnectionState = 'online' | 'offline' | 'stale'

export const OFFLINE = 'You are offline. Try again when connected.'

/** A page that can't tell counts as online. */
export const isOnline = (): boolean => globalThis.navigator?.onLine !== false

export const useIsOnline = (): boolean => useSyncExternalStore(watchConnection, isOnline)

export function connectionState(facts: {
  online: boolean
  fetchOffline?: boolean
  stale?: boolean
}): ConnectionState {
  if (!facts.online || facts.fetchOffline) return 'offline'
  return facts.stale ? 'stale' : 'online'
}

function watchConnection(changed: () => void): () => void {
  window.addEventListener('online', changed)
  window.addEventListener('offline', changed)
  return () => {
    window.removeEventListener('online', changed)
    window.removeEventListener('offline', changed)
  }
}
