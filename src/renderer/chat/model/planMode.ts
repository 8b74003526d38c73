/** In plan mode a chat's engine only reads. It is kept in the window storage, so no reload and no other window forgets it. */
import { useSyncExternalStore } from 'react'
import { windowStorage } from '../../windowStorage'

const keyOf = (threadId: string) => `tarquen:plan-mode:v1:${threadId}`

export const isPlanMode = (threadId: string): boolean => windowStorage.read(keyOf(threadId)) !== null

export function setPlanMode(threadId: string, isOn: boolean): void {
  if (isOn) windowStorage.write(keyOf(threadId), '1')
  else windowStorage.remove(keyOf(threadId))
  if (isPlanMode(threadId) !== isOn)
    throw new Error('Plan mode could not be changed. Restart Nuvro and try again.')
  // The browser tells only the other windows.
  window.dispatchEvent(new StorageEvent('storage', { key: keyOf(threadId) }))
}

export const usePlanMode = (threadId: string): boolean =>
  useSyncExternalStore(watch, () => isPlanMode(threadId))

function watch(changed: () => void): () => void {
  window.addEventListener('storage', changed)
  return () => window.removeEventListener('storage', changed)
}
