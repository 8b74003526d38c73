/** Which pages are trusted, and the gate that every message of theirs passes. Nothing registers before it stands. */
import { join } from 'node:path'
import { createMainBridge } from '../../bridge/main'
import { BrowserWindow, dialog, ipcMain, session } from '../../shell'
import { noNeighbours } from '../features/security/neighbours'
import { configureSessionSecurity } from '../features/security/sessionSecurity'
import { createActionTickets } from '../lib/security/actionTickets'
import { createCspHeaderBuilder } from '../lib/security/contentPolicy'
import { createRendererExecutionPolicy } from '../lib/security/executionPolicy'
import { instrumentIpcMain } from '../lib/security/ipcGuard'
import { createRendererPageTest, devServerOrigin } from '../lib/security/rendererPage'
import { createSenderTest } from '../lib/security/senderTest'
import { createStallAttribution } from '../lib/security/stallAttribution'
import type { Launch } from '../main'

export type Trust = ReturnType<typeof assembleTrust>

export function assembleTrust({ appPath, env, isPackaged }: Launch) {
  const openWindows = () => BrowserWindow.getAllWindows()
  const pageFile = join(appPath, 'dist/index.html')
  const devOrigin = isPackaged ? undefined : devServerOrigin(env.TARQUEN_DEV_SERVER_URL)
  const isTrustedRendererFrameUrl = createRendererPageTest({ pageFile, devOrigin })
  const neighbours = { ...noNeighbours }
  const isTrustedSender = createSenderTest({
    windows: openWindows,
    isTrustedRendererFrameUrl,
    isInAppBrowserWebContents: neighbours.browser.isInAppBrowserWebContents,
  })
  const tickets = createActionTickets()
  const { authorize } = createRendererExecutionPolicy<BrowserWindow>({
    dialog,
    windows: openWindows,
    isTrustedSender,
    ...tickets,
  })
  instrumentIpcMain(ipcMain, { stalls: createStallAttribution(), isTrustedSender, authorize })

  return {
    openWindows,
    /** What every window loads. */
    page: devOrigin ? { url: env.TARQUEN_DEV_SERVER_URL || devOrigin } : { file: pageFile },
    isTrustedRendererFrameUrl,
    isTrustedSender,
    tickets,
    neighbours,
    bridge: createMainBridge(ipcMain),

    /** Belongs to the ready step: the browsing storage exists only then. */
    secureSession: () =>
      configureSessionSecurity({
        session: session.defaultSession,
        windows: openWindows,
        isTrustedRendererFrameUrl,
        buildCspHeader: createCspHeaderBuilder({
          devOrigin,
          devConnectSources: () => env.TARQUEN_DEV_CONNECT_SRC,
        }),
        ...neighbours,
      }),
  }
}
