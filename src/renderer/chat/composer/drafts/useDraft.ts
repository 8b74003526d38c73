import { useCallback, useSyncExternalStore } from 'react'
import type { Draft, DraftStore } from './draftStore'

/** A piece of a draft as it is now. Its component is drawn again only when that piece has changed. */
export function useDraft<Piece>(store: DraftStore, key: string, select: (draft: Draft) => Piece): Piece {
  const subscribe = useCallback((listen: () => void) => store.subscribe(key, listen), [store, key])
  return useSyncExternalStore(subscribe, () => select(store.read(key)))
}
