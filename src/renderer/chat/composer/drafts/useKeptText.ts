import { useCallback, useSyncExternalStore } from 'react'
import { chatDrafts } from './chatDrafts'
import { keptTexts } from './keptTexts'

/** As `useState('')`, for what a person writes in a screen that they may leave before they are done. */
export function useKeptText(key: string): [text: string, change: (text: string) => void] {
  const subscribe = useCallback((listener: () => void) => chatDrafts.subscribe(key, listener), [key])
  const text = useSyncExternalStore(subscribe, () => keptTexts.read(key))
  return [text, useCallback(changed => keptTexts.write(key, changed), [key])]
}
