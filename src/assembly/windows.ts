/** The application's windows. */
import { join } from 'node:path'
import { app, BrowserWindow, clipboard, Menu, nativeTheme, type WebContents } from '../../shell'
import { applicationMenuFeature } from '../features/windows/applicationMenu'
import { clipboardFeature } from '../features/windows/clipboard'
import { createMainWindows, type MainWindows } from '../features/windows/mainWindows'
import { windowRequestsFeature } from '../features/windows/windowRequests'
import type { PageMessage } from '../lib/security/pages'
import { createWindowBackgroundForTheme } from '../lib/windows/windowBackground'
import type { EarlyAreas } from '.'

export interface WindowsArea extends MainWindows {
  /** The pages of all application windows: `bridge.push(windows.pages(), …)` tells everybody. */
  pages(): WebContents[]
  /** The window that a message came from. */
  windowOf(message: PageMessage): BrowserWindow | null
}

export function assembleWindows({ launch, security }: EarlyAreas): WindowsArea {
  const { bridge, isTrustedSender, openWindows } = security
  const windowBackgroundForTheme = createWindowBackgroundForTheme(() => nativeTheme.shouldUseDarkColors)
  const windows = createMainWindows({
    BrowserWindow,
    page: security.page,
    preload: join(launch.appPath, 'dist/preload.js'),
    env: launch.env,
    machine: launch.machine,
    isTrustedRendererFrameUrl: security.isTrustedRendererFrameUrl,
    windowBackgroundForTheme,
    invisibleWindowOptions: launch.invisible.invisibleWindowOptions,
    boot: launch.boot,
    writeLaunchTrace: launch.trace.writeLaunchTrace,
    userDataFolder: () => app.getPath('userData'),
  })
  const windowOf = ({ sender }: PageMessage) =>
    openWindows().find(({ webContents }) => webContents.id === sender.id) ?? null

  windowRequestsFeature({ bridge, windows, windowOf, windowBackgroundForTheme })
  applicationMenuFeature({ bridge, Menu, platform: launch.platform, windows, windowOf })
  clipboardFeature({ bridge, clipboard, isTrustedSender })
  return { ...windows, windowOf, pages: () => windows.mainAppWindows().map(({ webContents }) => webContents) }
}
