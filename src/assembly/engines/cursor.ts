/** Chats on Cursor's agent, here or at the backend. */
import { hostname } from 'node:os'
import { cursorFeature } from '../../features/engines/cursor'
import { createCursor } from '../../lib/engines/cursor/cursor'
import { loadCursorSdkAgentConstructor } from '../../lib/engines/cursor/sdk/loadSdk'
import { createLocalEnv } from '../../lib/engines/localEnv'
import type { Areas } from '..'
import { cursorSlots } from '../slots'

export function assembleCursor(areas: Areas): void {
  const { account, application, backend, chat, cloudEngine, engines, productCli, security, threads } = areas
  const { appPath, env, home, telemetry } = areas.launch
  const { nuvroCli } = productCli
  const cursor = createCursor({
    home,
    env,
    hostname: hostname(),
    logTelemetry: telemetry.logTelemetry,
    localEnvValueAsync: createLocalEnv({ appFolder: appPath, env }).localEnvValueAsync,
    loadCursorSdkAgentConstructor: () => loadCursorSdkAgentConstructor(env),
    account,
    backend,
    nuvroCli: {
      ...nuvroCli,
      // The first turn that wants to know has the tool checked for the next ones. So no start pays for it.
      peekNuvroCliReadiness() {
        void nuvroCli.checkNuvroCliReadiness()
        return nuvroCli.peekNuvroCliReadiness()
      },
    },
    chat: chat.turns,
    requests: application.requests,
    activeCursorRuns: application.runs.activeCursorRuns,
    meters: cloudEngine.meters,
    receipts: threads.receipts,
    chatFolder: engines.chatFolder,
    isTrusted: security.folderTrust.isTrusted,
    hasQuietGit: security.folderTrust.hasQuietGit,
    neighbours: cursorSlots(areas),
  })
  cursorFeature({ bridge: security.bridge, cursor, addLane: chat.addLane })
}
