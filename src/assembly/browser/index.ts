/** The browser inside the windows. Nothing is read and no view is made until a window uses it. */
import { join } from 'node:path'
import { app, type BrowserWindow, clipboard, Menu, shell, WebContentsView } from '../../../shell'
import { libraryRequestsFeature } from '../../features/browser/libraryRequests'
import { surfaceRequestsFeature } from '../../features/browser/surfaceRequests'
import { tabAsksFeature } from '../../features/browser/tabAsks'
import type { BrowserLoginAskGate } from '../../lib/browser/agent/loginAsk'
import type { BrowserPermissionGate } from '../../lib/browser/permissionGate'
import { createBrowserBookmarksStore } from '../../lib/browser/stores/bookmarksStore'
import { readChromeBookmarks } from '../../lib/browser/stores/chromeBookmarks'
import { createBrowserHistoryStore } from '../../lib/browser/stores/historyStore'
import { createSessionFile } from '../../lib/browser/stores/sessionFile'
import { createBrowserZoomStore } from '../../lib/browser/stores/zoomStore'
import { type BrowserSurface, createBrowserSurface } from '../../lib/browser/surface/browserSurface'
import type { Page, PageWindow } from '../../lib/security/pages'
import type { Areas } from '..'

export interface BrowserArea {
  /** For the windows' registry. Everybody else asks `windows.appBrowserWindows`. */
  createBrowserSurface(getWindow: () => PageWindow): BrowserSurface
  permissionGate: BrowserPermissionGate
  loginGate: BrowserLoginAskGate
  isInAppBrowserWebContents(page: Page): boolean
  /** False when the window has no browser, or no room in it. */
  openPdfLinkInBrowser(page: Page, address: string): boolean
  /** Needed as the next person's boards open in a storage of their own. */
  closeAccountPindrellTabs(): void
}

export function assembleBrowser(areas: Areas): BrowserArea {
  const { application, launch, security, windows } = areas
  const { bridge, isTrustedSender } = security
  const { env, files, home } = launch
  const { platform } = launch.machine
  const { logTelemetry } = launch.telemetry
  const browsers = windows.appBrowserWindows

  // Copies that agents and self-tests start keep nothing, and wait for no dialog.
  const { TARQUEN_AGENT_RUN, TARQUEN_AGENT_ACTIVITY_SMOKE, TARQUEN_SMOKE_OFFLINE } = env
  const browserStoresEnabled = ![
    TARQUEN_AGENT_RUN,
    TARQUEN_AGENT_ACTIVITY_SMOKE,
    TARQUEN_SMOKE_OFFLINE,
  ].includes('1')
  const storeFile = (name: string) => ({
    files,
    filePath: browserStoresEnabled ? join(app.getPath('userData'), name) : undefined,
  })
  const chromeBookmarks = () => readChromeBookmarks({ homeDir: home, platform, env })

  const historyStore = createBrowserHistoryStore(storeFile('browser-history.jsonl'))
  const zoomStore = createBrowserZoomStore(storeFile('browser-zoom.json'))
  const sessionFile = createSessionFile(storeFile('browser-session.json'))
  const bookmarks = createBrowserBookmarksStore({
    ...storeFile('browser-bookmarks.json'),
    readSeeds: async () => (await chromeBookmarks()).bookmarks,
  })
  application.beforeQuit.push(sessionFile.flush)

  application.runningWork.listWith(project =>
    windows
      .pages()
      .flatMap(page =>
        project
          ? []
          : (browsers.peek(page)?.getState().downloads ?? [])
              .filter(({ state }) => state === 'in_progress')
              .map(({ fileName }) => ({ what: `the download of “${fileName}”`, pageId: page.id })),
      ),
  )

  const { permissionGate, loginGate, pageListens } = tabAsksFeature({
    bridge,
    isTrustedSender,
    windows,
    browsers,
    logTelemetry,
  })
  surfaceRequestsFeature({ bridge, isTrustedSender, browsers, pageListens })
  libraryRequestsFeature({
    bridge,
    isTrustedSender,
    history: historyStore,
    bookmarks,
    readChromeBookmarks: chromeBookmarks,
    logTelemetry,
  })

  return {
    permissionGate,
    loginGate,
    isInAppBrowserWebContents: page =>
      browsers.ownsWebContents(page) ||
      areas.agentBrowser.ownsWebContents(page) ||
      areas.browserJobs.ownsWebContents(page) ||
      areas.browserPasswords.ownsPrivateSignInContents(page),

    createBrowserSurface(getWindow) {
      const window = getWindow() as BrowserWindow
      return createBrowserSurface({
        ...sessionFile.take(),
        getWindow: () => window,
        createView: (webPreferences, popUp) => new WebContentsView({ window, webPreferences, popUp }),
        platform,
        logTelemetry,
        Menu,
        clipboard,
        historyStore,
        zoomStore,
        hostedBoard: areas.whiteboard.hostedBoard,
        prewarm: true,
        getDownloadsDir: () => app.getPath('downloads'),
        promptSaveLocation: browserStoresEnabled,
        openDownloadFile: shell.openPath,
        revealDownloadFile: shell.showItemInFolder,
      })
    },

    openPdfLinkInBrowser(page, address) {
      if (!browsers.peek(page)?.openTab(address, { afterActive: true })) return false
      bridge.push(page, 'onPdfLinkOpened')
      return true
    },

    closeAccountPindrellTabs() {
      for (const surface of windows.pages().flatMap(page => browsers.peek(page) ?? []))
        for (const { id, pindrellProjectId } of surface.getState().tabs)
          if (pindrellProjectId) surface.closeTab(id)
    },
  }
}
