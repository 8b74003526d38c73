/** Turns that ended in this window while the person was looking at something else, and the rows of work that they have opened. */
import { createStore } from 'zustand/vanilla'
import { listOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import { chatsInSight, perWindow } from '../../frame'
import { windowStorage } from '../../windowStorage'
import { plainLine } from '../roster/rosterRows'
import type { FeedEntry } from './workRows'

const SEEN_KEY = 'tarquen:work-rows-seen:v1'
const MOST_SEEN = 500
const MOST_ENDED = 30

export const recentWorkOf = perWindow(({ chats, navigation }) => {
  const readSeen = () => listOf(jsonOf(windowStorage.read(SEEN_KEY) ?? ''))
  const state = createStore(() => ({
    ended: [] as Pick<FeedEntry, 'threadId' | 'status' | 'detail' | 'startedAt' | 'completedAt'>[],
    seen: new Set(readSeen()),
  }))
  const isWatched = (threadId: string) => chatsInSight(navigation.state.getState().place).includes(threadId)

  chats.state.subscribe(({ runningThreads, messagesByThread }, before) => {
    for (const threadId of before.runningThreads) {
      if (runningThreads.has(threadId)) continue
      const { turnOutcome, text } = messagesByThread[threadId]?.findLast(message => message.turnOutcome) ?? {}
      const others = state.getState().ended.filter(entry => entry.threadId !== threadId)
      if (!turnOutcome || isWatched(threadId)) state.setState({ ended: others })
      else {
        const status = turnOutcome === 'needs_you' ? 'needs' : turnOutcome
        const entry = {
          threadId,
          status,
          detail: plainLine(text),
          startedAt: before.runStarts[threadId],
          completedAt: Date.now(),
        }
        state.setState({ ended: [entry, ...others].slice(0, MOST_ENDED) })
      }
    }
  })

  return {
    state,
    markSeen(seenKey: string): void {
      // Other windows add to it too.
      const seen = [...readSeen(), seenKey].slice(-MOST_SEEN)
      windowStorage.write(SEEN_KEY, JSON.stringify(seen))
      state.setState(known => ({ seen: new Set([...known.seen, ...seen]) }))
    },
  }
})
