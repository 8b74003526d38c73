import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { isRecord, jsonOf } from '../../../lib/base/json/json'
import { windowStorage } from '../../windowStorage'
import {
  SEEN_FROM_THE_START,
  type SeenThreads,
  type ThreadFacts,
  type ThreadStatus,
  type ThreadStatusInputs,
  threadFacts,
  threadStatuses,
  unsettledFacts,
  withSeen,
} from './threadStatus'

const SEEN_KEY = 'tarquen:seen-threads:v1'

/** For the one place of a window that lists its chats. A chat without news has no entry in `byThread`. */
export function useChatThreadStatus({
  activeThreadId,
  recentActivity,
  runningThreads,
  threadsByProject,
}: ThreadStatusInputs & { activeThreadId?: string }): {
  facts: Readonly<Record<string, ThreadFacts>>
  byThread: Readonly<Record<string, ThreadStatus>>
} {
  const [seenAtFirst] = useState(readSeen)
  const [seen, setSeen] = useState(seenAtFirst)
  const isLooking = useSyncExternalStore(watchFocus, () => document.hasFocus())
  const facts = useMemo(
    () => threadFacts({ threadsByProject, recentActivity }),
    [threadsByProject, recentActivity],
  )
  const watched = isLooking ? activeThreadId : undefined
  const finishedAt = watched && facts[watched]?.finishedAt

  useEffect(() => {
    const follow = ({ key }: StorageEvent) => {
      if (key === SEEN_KEY) setSeen(readSeen())
    }
    window.addEventListener('storage', follow)
    return () => window.removeEventListener('storage', follow)
  }, [])

  useEffect(() => {
    if (!watched) return
    // What other windows have noted since is in the storage already.
    const before = readSeen()
    const after = withSeen(before, watched, finishedAt || undefined, Date.now())
    if (after === before) return
    windowStorage.write(SEEN_KEY, JSON.stringify(after))
    setSeen(after)
  }, [watched, finishedAt])

  // Going to another chat mustn't walk through all of them.
  const unsettled = useMemo(() => unsettledFacts(facts, seenAtFirst), [facts, seenAtFirst])
  const byThread = useMemo(
    () => threadStatuses(unsettled, runningThreads, seen, watched),
    [unsettled, runningThreads, seen, watched],
  )
  return { facts, byThread }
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
