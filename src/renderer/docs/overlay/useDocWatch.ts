import { useEffect } from 'react'
import { useStore } from 'zustand'
import { useWorkbench } from '../../frame'
import type { DocumentSession } from '../documentSession'

/** Compares the document with its file whenever that may have changed. Without a path it does nothing. */
export function useDocWatch(session: DocumentSession, path: string | undefined): void {
  const { bridge } = useWorkbench()
  const isMissing = useStore(session.state, ({ problem }) => problem?.kind === 'missing')

  // biome-ignore lint/correctness/useExhaustiveDependencies: a watch ends with its file, and one that is back needs a new one
  useEffect(() => {
    if (!path) return
    // Where no watch can be had, the next save still finds a change. The check covers the time before the watch began.
    const watch = () => void bridge.watchDoc(path).then(session.checkDisk, () => {})
    const stopListening = bridge.onDocChanged(changed => changed.path === path && session.checkDisk())
    watch()
    window.addEventListener('focus', watch)
    return () => {
      window.removeEventListener('focus', watch)
      stopListening()
      bridge.unwatchDoc().catch(() => {})
    }
  }, [bridge, session, path, isMissing])
}
