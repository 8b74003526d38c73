import { useEffect } from 'react'
import { useWorkbench } from '../frame'
import { usePoll } from '../ui'

/** Refreshes at intervals, after reconnecting, and after the settings close, where accounts may have changed. */
export function useKeptFresh(refresh: () => unknown, everyMs: number): void {
  const { dialogs } = useWorkbench()
  usePoll(refresh, everyMs)
  useEffect(() => {
    window.addEventListener('online', refresh)
    const stopWatching = dialogs.state.subscribe(({ open }, before) => {
      if (before.open === 'settings' && open !== 'settings') refresh()
    })
    return () => {
      window.removeEventListener('online', refresh)
      stopWatching()
    }
  }, [dialogs, refresh])
}
