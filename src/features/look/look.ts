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
  /** The file with the saved look. */
  file: string
  logTelemetry: LogTelemetry
}

/**
 * Lets windows read and change the application's look. Returns the store, which agents change through their own tools.
 */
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
      // Starts after the page that has just loaded. If watching the file fails, only manual edits wait for the next
      // start.
      setImmediate(() => store.start().catch(() => {}))
    },
  })
  return store
}
