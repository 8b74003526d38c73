import type { MainBridge } from '../../../bridge/main'
import { createInterfaceStore, type InterfaceStore } from '../../lib/look/store/interfaceStore'
import type { PageWindow } from '../../lib/security/pages'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'

export interface LookNeeds {
  bridge: MainBridge
  windows: {
    mainAppWindows(): readonly PageWindow[]
    accompany(companion: { firstLoaded(): void }): void
  }
  /** Where the look is saved. */
  file: string
  logTelemetry: LogTelemetry
}

/** How the application looks. Answers the store, which agents change through tools of their own. */
export function lookFeature({ bridge, windows, file, logTelemetry }: LookNeeds): InterfaceStore {
  const store = createInterfaceStore({
    file,
    broadcast: payload =>
      bridge.push(
        windows.mainAppWindows().map(({ webContents }) => webContents),
        'onInterfaceChanged',
        payload,
      ),
    telemetry: logTelemetry,
  })

  bridge.handle('interfaceGet', store.get)
  bridge.handle('interfaceSet', ([patch, options]) => store.set(patch, { engine: options?.engine }))
  bridge.handle('interfaceReset', options => store.reset({ engine: options?.engine, to: options?.to }))

  let isWatching = false
  windows.accompany({
    firstLoaded() {
      if (isWatching) return
      isWatching = true
      // The page that has just loaded comes first. Without the watch, only edits by hand wait for the next start.
      setImmediate(() => store.start().catch(() => {}))
    },
  })
  return store
}
