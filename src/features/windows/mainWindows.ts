/**
 * The application's windows, which are opened only here, and show the application's own page. Other areas register once
 * as companions, to do their part for each window (its layout, its browser, the chats it edits).
 */

import { basename } from 'node:path'
import type { BrowserWindow, BrowserWindowOptions, Rectangle } from '../../../shell'
import type { Boot } from '../../lib/application/startup/boot'
import type { WriteLaunchTrace } from '../../lib/application/startup/launchTrace'
import type { Machine } from '../../lib/base/machine'
import { LOCKED_PAGE } from '../../lib/security/lockedPage'
import { MIN_WINDOW_HEIGHT, MIN_WINDOW_WIDTH } from '../../lib/windows/layout/grid'
import { FALLBACK_WINDOW } from '../../lib/windows/layout/placement'
import type { WindowChatTabs } from '../../types'
import { traceWindow } from './windowTrace'

export interface WindowOptions {
  bounds?: Rectangle
  maximized?: boolean
  projectId?: string
  threadId?: string
  /** A plain new window that begins with a new chat. */
  fresh?: boolean
  draftOwner?: string
  chatTabs?: WindowChatTabs
}

export type CreateWindow = (options?: WindowOptions) => BrowserWindow

export interface WindowCompanion {
  opened?(window: BrowserWindow, options: WindowOptions): void
  /** The window's first page has loaded. Not called for reloads. */
  firstLoaded?(window: BrowserWindow): void
  /** The page no longer exists; its id is never reused. */
  closed?(pageId: number): void
}

export interface MainWindowsNeeds {
  BrowserWindow: typeof BrowserWindow
  /** The page: the built one, or the development server's. */
  page: { url: string; isDev: boolean }
  preload: string
  layout: {
    placeNew(options: WindowOptions): Rectangle | null
    targetArgs(options: WindowOptions): string[]
  }
  env: NodeJS.ProcessEnv
  machine: Machine
  home: string
  isTrustedRendererFrameUrl: (address: unknown) => boolean
  windowBackgroundForTheme: (preference?: unknown) => string
  invisibleWindowOptions: (options: BrowserWindowOptions) => BrowserWindowOptions
  boot: Pick<Boot, 'pageLoaded'>
  writeLaunchTrace: WriteLaunchTrace
  userDataFolder: () => string
}

export type MainWindows = ReturnType<typeof createMainWindows>

export function createMainWindows({
  BrowserWindow,
  page,
  preload,
  layout,
  env,
  machine,
  home,
  isTrustedRendererFrameUrl,
  windowBackgroundForTheme,
  invisibleWindowOptions,
  boot,
  writeLaunchTrace,
  userDataFolder,
}: MainWindowsNeeds) {
  const companions: WindowCompanion[] = []
  const opened = new Map<BrowserWindow, { options: WindowOptions; hasLoaded: boolean }>()
  const address = page.url
  const title = windowTitle(env.TARQUEN_CWD || process.cwd())
  const inBackground = env.TARQUEN_BACKGROUND_WINDOW === '1'

  function createWindow(options: WindowOptions = {}): BrowserWindow {
    const place = { isDev: page.isDev, loadTarget: address }
    writeLaunchTrace('create-window-start', {
      initialWindowTitle: title,
      ...place,
      cwd: process.cwd(),
      userData: userDataFolder(),
    })
    const window = new BrowserWindow(
      invisibleWindowOptions({
        ...(layout.placeNew(options) ?? FALLBACK_WINDOW),
        minWidth: MIN_WINDOW_WIDTH,
        minHeight: MIN_WINDOW_HEIGHT,
        title,
        show: !inBackground,
        backgroundColor: windowBackgroundForTheme('system'),
        webPreferences: {
          preload,
          additionalArguments: [
            `--nuvro-renderer-url=${address}`,
            `--nuvro-machine=${machine.platform},${machine.arch}`,
            `--nuvro-home=${home}`,
            ...layout.targetArgs(options),
          ],
          environment: [
            'TARQUEN_BENCH',
            'TARQUEN_START_VIEW',
            'TARQUEN_VOICE_SMOKE',
            'TARQUEN_AMBIENT_IN_CHAT',
            'TARQUEN_VOICE_LAYOUT_SMOKE',
          ],
          ...LOCKED_PAGE,
          // Needed for the browser's own PDF viewer.
          plugins: true,
          backgroundThrottling: !inBackground,
        },
      }),
    )
    const pageId = window.webContents.id
    const history = { options, hasLoaded: false }
    opened.set(window, history)
    traceWindow(window, writeLaunchTrace)
    for (const companion of companions) companion.opened?.(window, options)
    window.webContents.once('did-finish-load', () => {
      history.hasLoaded = true
      boot.pageLoaded()
      for (const companion of companions) companion.firstLoaded?.(window)
    })
    window.once('closed', () => {
      opened.delete(window)
      for (const companion of companions) companion.closed?.(pageId)
    })
    void window.loadURL(address)
    writeLaunchTrace('create-window-load-requested', place)
    return window
  }

  return {
    createWindow,

    /** Ignores closing windows. The page may still be loading, or show an error. */
    hasAny: () => [...opened.keys()].some(window => !window.isClosing()),

    /** Loads the application's page again, whatever the window shows now. */
    reloadPage(window: BrowserWindow): Promise<void> {
      // A page without its own title would keep that of the error page.
      if (!isTrustedRendererFrameUrl(window.webContents.getURL())) window.setTitle(title)
      return window.loadURL(address)
    },

    /** The open windows that currently show the application's page. */
    mainAppWindows: (): BrowserWindow[] =>
      BrowserWindow.getAllWindows().filter(
        window => !window.isDestroyed() && isTrustedRendererFrameUrl(window.webContents.getURL()),
      ),

    /** Companions are called in the order of registration. A late one is told of the open windows at once. */
    accompany(companion: WindowCompanion): void {
      companions.push(companion)
      for (const [window, { options, hasLoaded }] of [...opened]) {
        companion.opened?.(window, options)
        if (hasLoaded) companion.firstLoaded?.(window)
      }
    },
  }
}

function windowTitle(launchFolder: string): string {
  const name = basename(launchFolder).trim()
  return name ? `${name} - Nuvro` : 'Nuvro'
}
