/** The application's windows: how they open, their positions, and how their pages recover. */
import { join } from 'node:path'
import {
  app,
  BrowserWindow,
  clipboard,
  dialog,
  Menu,
  nativeTheme,
  screen,
  type WebContents,
  webContents,
} from '../../shell'
import { createEndingQuestion, type EndingQuestion } from '../features/application/endingQuestion'
import { applicationMenuFeature } from '../features/windows/applicationMenu'
import { childViewsFeature } from '../features/windows/childViews'
import { clipboardFeature } from '../features/windows/clipboard'
import { layoutRequestsFeature } from '../features/windows/layout/layoutRequests'
import { createWindowLayout } from '../features/windows/layout/windowLayout'
import { createMainWindows, type MainWindows } from '../features/windows/mainWindows'
import { attachRendererRecovery, createRetryLimit } from '../features/windows/recovery/rendererRecovery'
import { windowRequestsFeature } from '../features/windows/windowRequests'
import { sendSignal } from '../lib/base/process/sendSignal'
import type { BrowserSurface } from '../lib/browser/surface/browserSurface'
import { type PageMessage, windowOfPage } from '../lib/security/pages'
import { type AppBrowserWindows, createAppBrowserWindows } from '../lib/windows/appBrowserWindows'
import { createLayoutFile, keepsLayout } from '../lib/windows/layout/layoutFile'
import { createWindowBackgroundForTheme } from '../lib/windows/windowBackground'
import type { EarlyAreas } from '.'
import { windowsSlots } from './slots'

export interface WindowsArea extends MainWindows {
  /** The pages of all application windows: `bridge.push(windows.pages(), …)` reaches all of them. */
  pages(): WebContents[]
  /** The window that a message came from. */
  windowOf(message: PageMessage): BrowserWindow | null
  /** Opens the windows of the last launch, or a first one. */
  openSaved(): BrowserWindow
  appBrowserWindows: AppBrowserWindows<BrowserSurface>
  /** Asked before anything ends running work. */
  mayEnd: EndingQuestion<BrowserWindow>['mayEnd']
}

export function assembleWindows(areas: EarlyAreas): WindowsArea {
  const { application, launch, security } = areas
  const { bridge, isTrustedSender, openWindows } = security
  const { agentRun, env, files, machine } = launch
  const { logTelemetry } = launch.telemetry
  const { browser, orb, shownChats, unsentWords } = windowsSlots(areas)
  const appVersion = app.getVersion()

  const layout = createWindowLayout({
    screen,
    platform: machine.platform,
    file: keepsLayout(env, agentRun)
      ? createLayoutFile(app.getPath('userData'), files.queueFileOperation)
      : undefined,
  })
  app.on('before-quit', layout.aboutToQuit)
  application.beforeQuit.push(layout.written)

  const windowBackgroundForTheme = createWindowBackgroundForTheme(() => nativeTheme.shouldUseDarkColors)
  const windows = createMainWindows({
    BrowserWindow,
    page: security.page,
    preload: join(launch.appPath, 'dist/preload.js'),
    layout,
    env,
    machine,
    home: launch.home,
    isTrustedRendererFrameUrl: security.isTrustedRendererFrameUrl,
    windowBackgroundForTheme,
    invisibleWindowOptions: launch.invisible.invisibleWindowOptions,
    boot: launch.boot,
    writeLaunchTrace: launch.trace.writeLaunchTrace,
    userDataFolder: () => app.getPath('userData'),
  })
  const windowOf = ({ sender }: PageMessage) => windowOfPage(openWindows(), sender.id) ?? null
  const browsers = createAppBrowserWindows({
    findWindow: page => windowOfPage(windows.mainAppWindows(), page.id),
    createSurface: browser.createBrowserSurface,
    onState: (page, state) => bridge.push(page, 'onBrowserState', state),
  })

  const endingQuestion = createEndingQuestion<BrowserWindow>({
    app,
    platform: machine.platform,
    dialog,
    runningWork: application.runningWork,
    openWindows,
  })
  windows.accompany({ opened: endingQuestion.watch })
  windows.accompany({ opened: layout.track })
  childViewsFeature({ windows, browsers, orb })
  const mayReopen = createRetryLimit()
  windows.accompany({
    opened: window =>
      attachRendererRecovery(window, {
        reloadPage: () => windows.reloadPage(window),
        reopenWindow: () => layout.reopen(window, windows.createWindow),
        mayReopen,
        dialog,
        processes: {
          allPages: webContents.getAllWebContents,
          metrics: app.getProcessMetrics,
          terminate: pid => sendSignal(pid, 'SIGKILL'),
        },
        logTelemetry,
        incidentContext: () => ({ ...layout.incidentContext(window), appVersion }),
      }),
  })

  layoutRequestsFeature({
    bridge,
    layout,
    windowOf,
    shownChats,
    unsentWords,
    onViewChange: context => logTelemetry('desktop_view_shown', { ...context, appVersion }),
  })
  windowRequestsFeature({ bridge, windows, windowOf, windowBackgroundForTheme })
  applicationMenuFeature({
    bridge,
    Menu,
    platform: machine.platform,
    windows,
    layout,
    browsers,
    orb,
    windowOf,
  })
  clipboardFeature({ bridge, clipboard, isTrustedSender })
  return {
    ...windows,
    windowOf,
    appBrowserWindows: browsers,
    mayEnd: endingQuestion.mayEnd,
    openSaved: () => layout.openSaved(windows.createWindow),
    pages: () => windows.mainAppWindows().map(({ webContents }) => webContents),
  }
}
