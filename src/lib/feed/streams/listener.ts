import type { FeedStreamEvent } from '../../../types'

/** The window that asked for a stream. No other hears it. */
export interface Listener {
  windowId: number
  push(event: FeedStreamEvent): void
}
