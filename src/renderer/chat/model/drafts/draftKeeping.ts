/** Hands over to the main process what isn't in a chat yet. Where it can't be written, the person is told. */
import type { StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../../../bridge/page'
import type { ChatDraftChange } from '../../../../types'
import { isDiskFull } from '../../../ui/plainErrorText'
import type { ChatState } from '../chatState'

const RETRY_MS = 5000

export type KeepDraft = (change: ChatDraftChange) => void

export function createDraftKeeping(state: StoreApi<ChatState>, bridge: Pick<Bridge, 'keepChatDraft'>) {
  /** By key, for what is in the main process's memory alone. */
  const retries = new Map<string, ReturnType<typeof setTimeout>>()

  const keep: KeepDraft = change => {
    bridge.keepChatDraft(change).then(
      () => end(change.key),
      error => retryLater(change.key, error),
    )
  }

  function retryLater(key: string, error: unknown): void {
    clearTimeout(retries.get(key))
    retries.set(
      key,
      setTimeout(() => keep({ key }), RETRY_MS),
    )
    state.setState({ draftFailure: sentenceOf(error) })
  }

  function end(key: string): void {
    clearTimeout(retries.get(key))
    if (retries.delete(key) && retries.size === 0) state.setState({ draftFailure: '' })
  }

  return { keep, close: () => retries.forEach(clearTimeout) }
}

const sentenceOf = (error: unknown): string =>
  isDiskFull(error)
    ? 'What you haven’t sent yet isn’t saved: the disk is full. Free some space and keep Nuvro open.'
    : 'What you haven’t sent yet isn’t saved: its file could not be written. Keep Nuvro open.'
