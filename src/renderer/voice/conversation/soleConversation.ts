import { CONNECT_LIMIT_MS } from '../session/session'

const NAME = 'tarquen:voice'

/**
 * An account has one conversation at a time, and two windows would both act on what they hear. So the newest takes over:
 * the other windows end theirs, and it connects when theirs have closed.
 */
export function soleConversation(onTakenOver: () => void) {
  const otherWindows = new BroadcastChannel(NAME)
  otherWindows.onmessage = onTakenOver

  /** Returns a function that gives way to the next conversation once this one has closed. */
  return function begin(
    connect: () => void,
    onStuck: (error: unknown) => void,
  ): (closed: Promise<void>) => void {
    otherWindows.postMessage('begins')
    let end = (_closed: Promise<void>): void => {}
    const ended = new Promise<void>(resolve => {
      end = resolve
    })
    // A hanging window never closes its conversation.
    const signal = AbortSignal.timeout(CONNECT_LIMIT_MS)
    navigator.locks
      .request(NAME, { signal }, () => {
        connect()
        return ended
      })
      .catch(onStuck)
    return end
  }
}
