import { useCallback, useMemo, useSyncExternalStore } from 'react'
import type { Draft, DraftStore } from './draftStore'

/** The draft as it is now. */
export function useDraft(store: DraftStore, key: string): Draft {
  const subscribe = useCallback((listen: () => void) => store.subscribe(key, listen), [store, key])
  const version = useSyncExternalStore(subscribe, () => store.versionOf(key))
  // biome-ignore lint/correctness/useExhaustiveDependencies: the version says when to read again
  return useMemo(() => store.read(key), [store, key, version])
}
