import { useCallback, useSyncExternalStore } from 'react'
import { chatDrafts } from './chatDrafts'
import type { Draft } from './draftStore'

/** A piece of a draft as it is now. Its component is drawn again only when that piece has changed. */
export function useDraft<Piece>(conversationKey: string, select: (draft: Draft) => Piece): Piece {
  const subscribe = useCallback(
    (listen: () => void) => chatDrafts.subscribe(conversationKey, listen),
    [conversationKey],
  )
  return useSyncExternalStore(subscribe, () => select(chatDrafts.read(conversationKey)))
}
