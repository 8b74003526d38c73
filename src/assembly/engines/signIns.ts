/** The person's accounts with the engines. */
import { signInsFeature } from '../../features/engines/signIns'
import { createEngineSignIns } from '../../lib/engines/accounts/engineSignIns'
import type { Areas } from '..'

export function assembleEngineSignIns({
  acp,
  application,
  engines,
  launch,
  modelCatalog,
  security,
}: Areas): void {
  const signIns = createEngineSignIns({
    engines,
    stopHelpersOf: acp.stopHelpersOf,
    defaultSpawnCwdAsync: application.folders.defaultSpawnCwdAsync,
    runningWork: application.runningWork,
  })
  signInsFeature({
    bridge: security.bridge,
    home: launch.home,
    signIns,
    engines,
    broadcastModelCatalogChanged: modelCatalog.broadcastModelCatalogChanged,
  })
}
