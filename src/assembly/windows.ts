import { join } from 'node:path'
import { app, BrowserWindow, nativeTheme } from '../../shell'
import { lookFeature } from '../features/look/look'
import { telemetrySinksFeature } from '../features/telemetry/telemetrySinks'
import { createMainWindows } from '../features/windows/mainWindows'
import { windowRequestsFeature } from '../features/windows/windowRequests'
import { interfaceFilePath } from '../lib/look/store/interfaceFiles'
import { createWindowBackgroundForTheme } from '../lib/windows/windowBackground'
import type { Launch } from '../main'
import type { Trust } from './trust'

/** The application's windows, how they look, and what their pages report. */
export function assembleWindows(launch: Launch, trust: Trust) {
  const { appPath, boot, dataFolder, env, explicitUserDataDir, invisible, telemetry, trace } = launch
  const { bridge, openWindows } = trust
  const windowBackgroundForTheme = createWindowBackgroundForTheme(() => nativeTheme.shouldUseDarkColors)
  const windows = createMainWindows({
    BrowserWindow,
    preload: join(appPath, 'dist/preload.js'),
    env,
    ...trust,
    windowBackgroundForTheme,
    invisibleWindowOptions: invisible.invisibleWindowOptions,
    boot,
    ...trace,
    userDataFolder: () => app.getPath('userData'),
  })
  windowRequestsFeature({
    bridge,
    windows,
    windowOf: ({ sender }) => openWindows().find(({ webContents }) => webContents.id === sender.id) ?? null,
    windowBackgroundForTheme,
  })
  lookFeature({
    bridge,
    app,
    windows,
    file: interfaceFilePath({ env, explicitUserDataDir, dataFolder }),
    ...telemetry,
  })
  telemetrySinksFeature({ ...trust, ...telemetry })
  return windows
}
