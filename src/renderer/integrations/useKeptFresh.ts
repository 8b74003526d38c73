import { useEffect } from 'react'
import { useWorkbench } from '../frame'
import { usePoll } from '../ui'

/** Reads again now and then, when the connection is back, and after the settings, where accounts come and go. */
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
