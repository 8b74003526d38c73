import { useCallback, useSyncExternalStore } from 'react'
import { chatDrafts } from './chat/composer/drafts/chatDrafts'

/**
 * Whatever else than a message a person has begun, such as an edit of a file: a text of any form, as safe as their unsent
 * words. The window's storage would lose the last 10 to 20 seconds in a crash. Every window shows it. Only a text
 * whose key ends in ":", such as an email, belongs to the window in which it is written.
 */
export const keptTexts = {
  read: (key: string): string => chatDrafts.read(key).text,
  write: (key: string, text: string): void => chatDrafts.write(key, { text, attachments: [] }),
  remove: (key: string): void => keptTexts.write(key, ''),
}

/** As `useState('')`, for what a person writes in a screen that they may leave before they are done. */
export function useKeptText(key: string): [text: string, change: (text: string) => void] {
  const subscribe = useCallback((listener: () => void) => chatDrafts.subscribe(key, listener), [key])
  const text = useSyncExternalStore(subscribe, () => keptTexts.read(key))
  return [text, useCallback(changed => keptTexts.write(key, changed), [key])]
}
