/** Brings streaming replies to the screen, at most once a frame however many events arrive. */
import type { StoreApi } from 'zustand/vanilla'
import { without } from '../../../../lib/base/records'
import type { StreamingReplies } from '../chatState'
import type { Turn } from './turn'

export type ReplyFrames = ReturnType<typeof createReplyFrames>

export function createReplyFrames(
  replies: StoreApi<StreamingReplies>,
  nextFrame: (show: () => void) => void,
) {
  const changed = new Set<Turn>()

  function show(): void {
    if (changed.size === 0) return
    replies.setState(Object.fromEntries(Array.from(changed, turn => [turn.threadId, turn.reply.message])))
    changed.clear()
  }

  return {
    showSoon(turn: Turn): void {
      if (changed.size === 0) nextFrame(show)
      changed.add(turn)
    },
    /** A window that nobody sees has no frames. */
    show,
    end(turn: Turn): void {
      changed.delete(turn)
      replies.setState(known => without(known, turn.threadId), true)
    },
  }
}
