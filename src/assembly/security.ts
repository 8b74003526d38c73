/**
 * Which pages are trusted, the gate that every message of theirs passes, and which files they may reach. Nothing
 * registers a handler before this stands.
 */
import { join } from 'node:path'
import { createMainBridge, type MainBridge } from '../../bridge/main'
import { app, BrowserWindow, dialog, ipcMain, servePage, session, shell } from '../../shell'
import { actionTicketsFeature } from '../features/security/actionTickets'
import { createPageHardening } from '../features/security/pageHardening'
import { permissionsFeature } from '../features/security/permissionRequests'
import { configureSessionSecurity } from '../features/security/sessionSecurity'
import { sortedBy } from '../lib/base/lists'
import { createGit } from '../lib/base/process/git'
import { type ActionTickets, createActionTickets } from '../lib/security/actionTickets'
import { type AllowOnce, createAllowOnce } from '../lib/security/allowOnce'
import { type ApprovedPaths, createApprovedPaths } from '../lib/security/approvedPaths'
import { createConfirmations } from '../lib/security/confirmations'
import { createCspHeaderBuilder } from '../lib/security/contentPolicy'
import { createRendererExecutionPolicy } from '../lib/security/executionPolicy'
import { type ApproveReadPath, createApproveReadPath } from '../lib/security/fileAccess/approveReadPath'
import { createFileAccess, type FileAccess } from '../lib/security/fileAccess/fileAccess'
import { createFolderTrust, type FolderTrust } from '../lib/security/folderTrust/folderTrust'
import { instrumentIpcMain } from '../lib/security/ipcGuard'
import type { PageMessage } from '../lib/security/pages'
import { createPermissionMoment, type PermissionMoment } from '../lib/security/permissionMoment'
import { createRendererPageTest, devServerOrigin } from '../lib/security/rendererPage'
import { createSenderTest } from '../lib/security/senderTest'
import { createStallAttribution, type StallAttribution } from '../lib/security/stallAttribution'
import type { EarlyAreas } from '.'
import { fileAccessSlots, securitySlots } from './slots'

export interface SecurityArea {
  bridge: MainBridge
  /** What every window loads. */
  page: { url: string; isDev: boolean }
  /** Windows of every kind, questions too. */
  openWindows(): BrowserWindow[]
  isTrustedRendererFrameUrl(address: unknown): boolean
  isTrustedSender(message: PageMessage): boolean
  stalls: StallAttribution
  tickets: ActionTickets
  confirmations: ReturnType<typeof createConfirmations>
  /** Asks the person, outside of any page. */
  allowOnce: AllowOnce<BrowserWindow>
  approved: ApprovedPaths
  approveReadPath: ApproveReadPath
  fileAccess: FileAccess
  folderTrust: FolderTrust
  permissionMoment: PermissionMoment
  /** Belongs to the ready step: the browsing storage exists only then. */
  secureSession(): void
}

export function assembleSecurity(areas: EarlyAreas): SecurityArea {
  const { appPath, dataFolder, env, files, home, isPackaged, platform } = areas.launch
  const { browser, computerUse, members, messages, orb, voice } = securitySlots(areas)

  const openWindows = () => BrowserWindow.getAllWindows()
  const pageAddress = servePage(join(appPath, 'dist/page/index.html'))
  const devOrigin = isPackaged ? undefined : devServerOrigin(env.TARQUEN_DEV_SERVER_URL)
  const isTrustedRendererFrameUrl = createRendererPageTest({ pageAddress, devOrigin })
  const isTrustedSender = createSenderTest({
    windows: openWindows,
    isTrustedRendererFrameUrl,
    isInAppBrowserWebContents: browser.isInAppBrowserWebContents,
  })
  const tickets = createActionTickets()
  const stalls = createStallAttribution()
  const allowOnce = createAllowOnce<BrowserWindow>(dialog)
  const { authorize, requestTicket } = createRendererExecutionPolicy({
    allowOnce,
    windows: openWindows,
    onPageLeft({ webContents }, hear) {
      webContents.once('did-navigate', hear)
      return () => webContents.off('did-navigate', hear)
    },
    isTrustedSender,
    issueActionIntentTicket: tickets.issueActionIntentTicket,
    findWorker: members.findWorker,
  })
  instrumentIpcMain(ipcMain, { stalls, isTrustedSender, authorize })
  const bridge = createMainBridge(ipcMain, page => areas.account.showsAnother(page))
  actionTicketsFeature({ bridge, isTrustedSender, requestTicket, noteFrontApp: voice.noteFrontApp })

  const hardenWebContents = createPageHardening({
    isTrustedRendererFrameUrl,
    openOrdinaryExternal: address => areas.account.links.openOrdinaryExternal(address),
    browser,
    orb,
    print: isPackaged ? undefined : console.log,
  })
  app.on('web-contents-created', (_event, page) => hardenWebContents(page))

  const approved = createApprovedPaths({ userDataFolder: app.getPath('userData') })
  const permissionMoment = createPermissionMoment({
    file: join(dataFolder, 'permission-moment.json'),
    queueFileWrite: files.queueFileWrite,
  })
  permissionsFeature({
    bridge,
    platform,
    openExternal: shell.openExternal,
    permissionMoment,
    computerUse,
    messages,
  })

  return {
    bridge,
    page: { url: devOrigin ? env.TARQUEN_DEV_SERVER_URL || devOrigin : pageAddress, isDev: !isPackaged },
    openWindows,
    isTrustedRendererFrameUrl,
    isTrustedSender,
    stalls,
    tickets,
    confirmations: createConfirmations({ consumeActionIntentTicket: tickets.consumeActionIntentTicket }),
    allowOnce,
    approved,
    approveReadPath: createApproveReadPath(approved, app.getPath('userData'), files.queueFileWrite),
    fileAccess: createFileAccess({ home, platform, env, approved, neighbours: fileAccessSlots(areas) }),
    folderTrust: createFolderTrust<BrowserWindow>({
      home,
      queueFileOperation: files.queueFileOperation,
      git: createGit(areas.application.agentPathEnv),
      dialog,
      // Without a page that asks, the question belongs to the window in front.
      windows: () => sortedBy(areas.windows.mainAppWindows(), window => (window.isFocused() ? 0 : 1)),
      switchAllOff: members.switchAllOff,
    }),
    permissionMoment,
    secureSession: () =>
      configureSessionSecurity({
        session: session.defaultSession,
        windows: openWindows,
        isTrustedRendererFrameUrl,
        buildCspHeader: createCspHeaderBuilder({
          devOrigin,
          devConnectSources: () => env.TARQUEN_DEV_CONNECT_SRC,
        }),
        browser,
      }),
  }
}
