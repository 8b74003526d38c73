import { useEffect } from 'react'
import { accountOf } from '../account/accountOf'
import { useWorkbench } from '../frame'
import { usePoll } from '../ui'

/** Refreshes at intervals, after reconnecting, and after the settings close, where accounts may have changed. */
export function useKeptFresh(refresh: () => unknown, everyMs: number): void {
  const workbench = useWorkbench()
  const { dialogs } = workbench
  usePoll(refresh, everyMs)
  // Somebody else may have signed in with the command-line tool, in the terminal of this very window.
  usePoll(
    () =>
      accountOf(workbench)
        .load()
        .catch(() => {}),
    everyMs,
  )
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
