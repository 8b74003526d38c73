import { useSyncExternalStore } from 'react'

export function OfflineNote() {
  const isOnline = useSyncExternalStore(watchConnection, () => navigator.onLine)
  return isOnline ? null : <p role="status">You are offline. Engines answer again when you’re connected.</p>
}

function watchConnection(changed: () => void): () => void {
  window.addEventListener('online', changed)
  window.addEventListener('offline', changed)
  return () => {
    window.removeEventListener('online', changed)
    window.removeEventListener('offline', changed)
  }
}
