/**
 * Prepares frames of other sites. They run in processes of their own, where nothing holds that was set up for their
 * page.
 */
import type { EnginePage } from './browser/engineWindows'
import type { ProtocolSession } from './browser/protocolPipe'
import { gone } from './browser/targets'

/**
 * Calls `prepare` for each frame of another site before its first script runs. Returns the ids of all such frames so
 * far.
 */
export function followForeignFrames(
  { page, session }: EnginePage,
  prepare: (frame: ProtocolSession, info: { url: string }) => Promise<unknown>,
): ReadonlySet<string> {
  const ids = new Set<string>()
  follow(page)
  return ids

  function follow(parent: ProtocolSession) {
    parent.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const frame = session(sessionId)
      if (targetInfo.type === 'iframe') {
        ids.add(targetInfo.targetId)
        follow(frame)
        prepare(frame, targetInfo).catch(gone)
      }
      // This mustn't wait for `prepare`: commands are handled in order, and some are answered only by a frame that
      // runs.
      frame.send('Runtime.runIfWaitingForDebugger').catch(gone)
    })
    // This holds back workers too, and they have to be released as well.
    parent
      .send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true })
      .catch(gone)
  }
}
