/** What the windows read of the folder that is shared with `qv`: its sessions, and the checkpoints to go back to. */
import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse } from '../../lib/base/answers'
import { textOf } from '../../lib/base/json/fields'
import type { Checkpoints } from '../../lib/engines/qv/checkpoints'
import { listCliSessions, loadCliSession } from '../../lib/engines/qv/sessions'
import { resolveProjectDirectoryAsync } from '../../lib/projects/projectPaths'

export interface QvNeeds {
  bridge: MainBridge
  stateRoot: string
  checkpoints: Checkpoints
}

export function qvFeature({ bridge, stateRoot, checkpoints }: QvNeeds): void {
  bridge.handle('listCliSessions', async asked => {
    const cwd = (await resolveProjectDirectoryAsync(asked?.cwd)) ?? undefined
    return { ok: true, sessions: await listCliSessions(stateRoot, { cwd, limit: asked?.limit || 25 }) }
  })

  bridge.handle('loadCliSession', async ({ sessionId }) => {
    const session = await loadCliSession(stateRoot, sessionId)
    return { ok: session !== null, session }
  })

  bridge.handle('listCliCheckpoints', async ({ sessionId }) => ({
    ok: true,
    checkpoints: await checkpoints.listCliCheckpoints(sessionId),
  }))

  bridge.handle('undoCliCheckpoint', ({ sessionId, checkpointId }) =>
    answerOrRefuse(() => checkpoints.restoreCliCheckpoint(sessionId, { checkpointId: textOf(checkpointId) })),
  )
}
