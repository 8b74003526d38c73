/** The application's look. */
import { lookFeature } from '../features/look/look'
import { interfaceFilePath } from '../lib/look/store/interfaceFiles'
import type { InterfaceStore } from '../lib/look/store/interfaceStore'
import type { EarlyAreas } from '.'

export function assembleLook({ application, launch, security, windows }: EarlyAreas): InterfaceStore {
  const { dataFolder, env, explicitUserDataDir, telemetry } = launch
  const store = lookFeature({
    bridge: security.bridge,
    windows,
    file: interfaceFilePath({ env, explicitUserDataDir, dataFolder }),
    logTelemetry: telemetry.logTelemetry,
  })
  application.runningWork.enter('lookWatch', { end: store.stop })
  return store
}
