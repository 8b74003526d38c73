import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { isRecord, jsonOf } from '../../../lib/base/json/json'
import type { ThreadSummary } from '../../../types'
import { windowStorage } from '../../windowStorage'
import {
  chatsWithNews,
  SEEN_FROM_THE_START,
  type SeenThreads,
  type ThreadStatus,
  threadStatuses,
  withSeen,
} from './threadStatus'

const SEEN_KEY = 'tarquen:seen-threads:v1'

const NONE: readonly string[] = []

interface ShownChats {
  /** Chat ids; the same array until they change. */
  inSight: readonly string[]
  runningThreads: ReadonlySet<string>
  threadsByProject: Readonly<Record<string, readonly ThreadSummary[]>>
}

/** The statuses by id. Only for the place of a window that lists its chats. */
export function useChatThreadStatus({
  inSight,
  runningThreads,
  threadsByProject,
}: ShownChats): Readonly<Record<string, ThreadStatus>> {
  const [seenAtFirst] = useState(readSeen)
  const [seen, setSeen] = useState(seenAtFirst)
  const isLooking = useSyncExternalStore(watchFocus, () => document.hasFocus())
  // Going to another chat mustn't walk through all of them.
  const withNews = useMemo(
    () => chatsWithNews(threadsByProject, seenAtFirst),
    [threadsByProject, seenAtFirst],
  )
  const watched = isLooking ? inSight : NONE

  useEffect(() => {
    const follow = ({ key }: StorageEvent) => {
      if (key === SEEN_KEY) setSeen(readSeen())
    }
    window.addEventListener('storage', follow)
    return () => window.removeEventListener('storage', follow)
  }, [])

  useEffect(() => {
    if (watched.length === 0) return
    // What other windows have noted since is in the storage already.
    const before = readSeen()
    const finishedAt = (threadId: string) => withNews.find(({ id }) => id === threadId)?.updatedAt
    const after = watched.reduce((seen, id) => withSeen(seen, id, finishedAt(id), Date.now()), before)
    if (after === before) return
    windowStorage.write(SEEN_KEY, JSON.stringify(after))
    setSeen(after)
  }, [watched, withNews])

  return useMemo(
    () => threadStatuses(withNews, runningThreads, seen, watched),
    [withNews, runningThreads, seen, watched],
  )
}

function readSeen(): SeenThreads {
  const stored = jsonOf(windowStorage.read(SEEN_KEY) ?? '')
  if (!isRecord(stored)) {
    const first = { [SEEN_FROM_THE_START]: Date.now() }
    windowStorage.write(SEEN_KEY, JSON.stringify(first))
    return first
  }
  return Object.fromEntries(
    Object.entries(stored).filter((entry): entry is [string, number] => typeof entry[1] === 'number'),
  )
}

function watchFocus(changed: () => void): () => void {
  window.addEventListener('focus', changed)
  window.addEventListener('blur', changed)
  return () => {
    window.removeEventListener('focus', changed)
    window.removeEventListener('blur', changed)
  }
}
