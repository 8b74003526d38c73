/** Frames of other sites run in processes of their own, where nothing that was set up for their page holds. */
import type { EnginePage } from './browser/engineWindows'
import type { ProtocolSession } from './browser/protocolPipe'
import { gone } from './browser/targets'

/** Each waits with its first script until it has been prepared. Answers the ids of those that there have been. */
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
      // Commands are taken in order, and some are answered only by a frame that runs.
      frame.send('Runtime.runIfWaitingForDebugger').catch(gone)
    })
    // Workers are held too, whether they are asked for or not, and have to be let go.
    parent
      .send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true })
      .catch(gone)
  }
}
