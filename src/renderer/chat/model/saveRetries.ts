/** A save that fails is told in its chat, and tried again until it works. */
import type { StoreApi } from 'zustand/vanilla'
import { withEntry, without } from '../../../lib/base/records'
import { CHANGED_ELSEWHERE, OPEN_ELSEWHERE } from '../../../lib/chat/sharedTexts'
import { isDiskFull } from '../../ui/plainErrorText'
import type { ChatState } from './chatState'

const RETRY_MS = 5000

export function createSaveRetries(state: StoreApi<ChatState>) {
  const timers = new Map<string, ReturnType<typeof setTimeout>>()

  return {
    schedule(threadId: string, error: unknown, saveAgain: () => Promise<void>): void {
      state.setState(({ saveFailures }) => ({
        saveFailures: withEntry(saveFailures, threadId, sentenceOf(error)),
      }))
      clearTimeout(timers.get(threadId))
      // A try that fails schedules the next.
      const retry = () => saveAgain().catch(() => {})
      timers.set(threadId, setTimeout(retry, RETRY_MS))
    },

    /** Answers whether the chat was waiting to be saved. */
    end(threadId: string): boolean {
      clearTimeout(timers.get(threadId))
      if (!timers.delete(threadId)) return false
      state.setState(({ saveFailures }) => ({ saveFailures: without(saveFailures, threadId) }))
      return true
    },

    close: () => timers.forEach(clearTimeout),
  }
}

const sentenceOf = (error: unknown): string =>
  [OPEN_ELSEWHERE, CHANGED_ELSEWHERE].some(reason => String(error).includes(reason))
    ? 'Another window works in this chat. What was added here is saved as soon as that window leaves it.'
    : isDiskFull(error)
      ? 'This chat isn’t saved: the disk is full. Free some space and keep this window open; Nuvro saves it as soon as it can.'
      : 'This chat isn’t saved: its file could not be written. Keep this window open; Nuvro saves it as soon as it can.'
