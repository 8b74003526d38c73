/** How the application looks. */
import { app } from '../../shell'
import { lookFeature } from '../features/look/look'
import { interfaceFilePath } from '../lib/look/store/interfaceFiles'
import type { InterfaceStore } from '../lib/look/store/interfaceStore'
import type { EarlyAreas } from '.'

export function assembleLook({ launch, security, windows }: EarlyAreas): InterfaceStore {
  const { dataFolder, env, explicitUserDataDir, telemetry } = launch
  return lookFeature({
    bridge: security.bridge,
    app,
    windows,
    file: interfaceFilePath({ env, explicitUserDataDir, dataFolder }),
    logTelemetry: telemetry.logTelemetry,
  })
}
