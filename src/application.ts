/**
 * What the application consists of and how its parts are handed to each other, in the order in which they are made.
 * All of it is one synchronous pass: no window exists before the ready step at the end, so every handler finds
 * whatever it needs in place.
 */
import { join } from 'node:path'
import { createMainBridge } from '../bridge/main'
import { app, BrowserWindow, clipboard, dialog, ipcMain, nativeTheme, session, shell } from '../shell'
import { configurationFeature } from './features/account/configuration'
import { externalLinksFeature } from './features/account/externalLinks'
import { signInFeature } from './features/account/signIn'
import { applicationEvents } from './features/application/events'
import { installQuitRoutine } from './features/application/quit'
import { clipboardFeature } from './features/core/clipboard'
import { enginesFeature } from './features/engines/engines'
import { installersFeature } from './features/installers/installers'
import { lookFeature } from './features/look/look'
import { noNeighbours as noPageNeighbours } from './features/permissions/neighbours'
import { createPageHardening } from './features/permissions/pageHardening'
import { permissionsFeature } from './features/permissions/permissionRequests'
import { configureSessionSecurity } from './features/permissions/sessionSecurity'
import { projectsFeature } from './features/projects/projects'
import { telemetrySinksFeature } from './features/telemetrySinks/telemetrySinks'
import { chatWindowsFeature } from './features/threads/chatWindows'
import { keptDeskChatsFeature } from './features/threads/keptDeskChats'
import { savedChatsFeature } from './features/threads/savedChats'
import { turnReceiptsFeature } from './features/threads/turnReceipts'
import { createMainWindows } from './features/windows/mainWindows'
import { windowRequestsFeature } from './features/windows/windowRequests'
import { type Account, createAccount } from './lib/account/account'
import { createBrowserSignIn } from './lib/account/browserSignIn'
import type { NuvroCredentials } from './lib/account/credentials'
import { createExternalLinks } from './lib/account/externalLinks'
import { noNeighbours as noAccountNeighbours } from './lib/account/neighbours'
import { createBackendClient } from './lib/backend/backendClient'
import { type Chat, createChat } from './lib/chat/chat'
import { protectWindowChatHandlers } from './lib/chatOwnership/chatStartGuard'
import { createShownChats } from './lib/chatOwnership/shownChats'
import { createWindowChatOwnership } from './lib/chatOwnership/windowChatOwnership'
import { createDataFolder } from './lib/core/dataFolder'
import { createMemberLifecycleRoute } from './lib/core/memberLifecycleRoute'
import { readSettings } from './lib/core/settings'
import { createEngines } from './lib/engines/engines'
import { noNeighbours as noEngineNeighbours } from './lib/engines/neighbours'
import { createFileAccess } from './lib/fileAccess/fileAccess'
import { createFolderDialogs } from './lib/fileAccess/folderDialogs'
import { noNeighbours as noFileNeighbours } from './lib/fileAccess/neighbours'
import { createBootstrapInstall } from './lib/installers/installBootstrapTool'
import { interfaceFilePath } from './lib/look/store/interfaceFiles'
import { createAgentPathEnv } from './lib/process/agentPathEnv'
import { createProcessCapture } from './lib/process/runProcessCapture'
import { createNuvroCli } from './lib/productCli/nuvroCli'
import { createProjectSetup } from './lib/projectSetup/projectSetup'
import { noNeighbours as noProjectsNeighbours } from './lib/projects/neighbours'
import { createProjectList } from './lib/projects/projectList'
import { createProjectPaths, resolveProjectDirectoryAsync } from './lib/projects/projectPaths'
import { createProjects } from './lib/projects/projects'
import { createRequestRegistry } from './lib/requests/requestRegistry'
import { createRunningWork } from './lib/requests/runningWork'
import { createRuns } from './lib/requests/runs'
import { createActionTickets } from './lib/security/actionTickets'
import { createApprovedPaths } from './lib/security/approvedPaths'
import { createConfirmations } from './lib/security/confirmations'
import { createCspHeaderBuilder } from './lib/security/contentPolicy'
import { createRendererExecutionPolicy } from './lib/security/executionPolicy'
import { instrumentIpcMain } from './lib/security/ipcGuard'
import { createPermissionMoment } from './lib/security/permissionMoment'
import { createRendererPageTest, devServerOrigin } from './lib/security/rendererPage'
import { createSenderTest } from './lib/security/senderTest'
import { createStallAttribution } from './lib/security/stallAttribution'
import { MOCK_KEYCHAIN } from './lib/startup/browserSwitches'
import { scheduleCachePurge } from './lib/startup/cachePurge'
import { isLocalPreview } from './lib/startup/localPreview'
import { guardReadyStep } from './lib/startup/readyStep'
import { createImprovementStatus } from './lib/threads/improvementStatus'
import { noNeighbours as noThreadNeighbours } from './lib/threads/neighbours'
import { createThreadStore } from './lib/threads/threadStore'
import { createTurnReceipts, noReceiptRules } from './lib/threads/turnReceipts'
import { createWindowBackgroundForTheme } from './lib/windows/windowBackground'
import type { Launch } from './main'

export function startApplication({
  home,
  dataFolder,
  appPath,
  env,
  platform,
  isPackaged,
  explicitUserDataDir,
  invisible,
  trace,
  files,
  telemetry,
  boot,
}: Launch): void {
  const { logTelemetry } = telemetry
  const openWindows = () => BrowserWindow.getAllWindows()

  // Trust: nothing registers before the guard stands.
  const pageFile = join(appPath, 'dist/index.html')
  const devOrigin = isPackaged ? undefined : devServerOrigin(env.TARQUEN_DEV_SERVER_URL)
  const isTrustedRendererFrameUrl = createRendererPageTest({ pageFile, devOrigin })
  const pageNeighbours = { ...noPageNeighbours }
  const isTrustedSender = createSenderTest({
    windows: openWindows,
    isTrustedRendererFrameUrl,
    isInAppBrowserWebContents: pageNeighbours.browser.isInAppBrowserWebContents,
  })
  const tickets = createActionTickets()
  const { authorize } = createRendererExecutionPolicy<BrowserWindow>({
    dialog,
    windows: openWindows,
    isTrustedSender,
    ...tickets,
  })
  instrumentIpcMain(ipcMain, { stalls: createStallAttribution(), isTrustedSender, authorize })
  const bridge = createMainBridge(ipcMain)

  // Windows.
  const windowBackgroundForTheme = createWindowBackgroundForTheme(() => nativeTheme.shouldUseDarkColors)
  const windows = createMainWindows({
    BrowserWindow,
    page: devOrigin ? { url: env.TARQUEN_DEV_SERVER_URL || devOrigin } : { file: pageFile },
    preload: join(appPath, 'dist/preload.js'),
    env,
    isTrustedRendererFrameUrl,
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
    logTelemetry,
  })
  telemetrySinksFeature({ bridge, isTrustedSender, logTelemetry })

  // Work that runs, and how all of it ends.
  const runningWork = createRunningWork()
  const requests = createRequestRegistry({ runningWork, startedTurns: () => chat })
  requests.startPruning()
  createRuns(runningWork)

  // Programs and the backend.
  const settings = readSettings(env)
  const nuvroCli = createNuvroCli({
    home,
    env,
    settings,
    appFolder: appPath,
    findNodeBinaryAsync: async () => process.execPath,
  })
  const projectSetup = createProjectSetup({ home, env, settings, version: app.getVersion(), nuvroCli })
  const { ensureTarquenDirAsync, defaultSpawnCwdAsync } = createDataFolder({
    home,
    env,
    layProjectSkeleton: projectSetup.ensureBundledNuvroProjectSetup,
  })
  const agentPathEnv = createAgentPathEnv({ home, env })
  const runProcessCapture = createProcessCapture({ agentPathEnv, defaultSpawnCwdAsync })
  const backend = createBackendClient({
    logTelemetry,
    nuvroSession: () => account.nuvroSession,
    googleSessionGuard: () => undefined,
  })

  // The list of projects, which every check of a path asks.
  const projectsNeighbours = { ...noProjectsNeighbours }
  const projectList = createProjectList({ dataFolder, ...files, neighbours: projectsNeighbours })
  const projectPaths = createProjectPaths({ ...projectList, neighbours: projectsNeighbours })

  // The person's account.
  const accountNeighbours = {
    ...noAccountNeighbours,
    engines: {
      checkCliReadiness: () => engines.checkCliReadiness(),
      checkCliReadinessAsync: (credentials?: NuvroCredentials) => engines.checkCliReadinessAsync(credentials),
    },
    projects: { ...noAccountNeighbours.projects, ...projectPaths },
  }
  const account: Account = createAccount({
    home,
    env,
    settings,
    isPackaged,
    ensureTarquenDirAsync,
    ...files,
    logTelemetry,
    backend,
    neighbours: accountNeighbours,
  })
  // A new home folder gets its first files while the browser comes up. Whoever needs them hears what went wrong.
  account.defaultConfigCwdAsync().catch(() => {})
  const links = createExternalLinks({ openExternal: shell.openExternal, runProcessCapture, platform })
  const signIn = createBrowserSignIn({ ...links, ...account, settings, apiJson: backend.apiJson })
  configurationFeature({ bridge, account, neighbours: accountNeighbours, ...backend })
  externalLinksFeature({ bridge, links })
  const { handleNuvroAuthUrl } = signInFeature({
    bridge,
    account,
    signIn,
    windows: openWindows,
    neighbours: accountNeighbours,
    logTelemetry,
  })

  // Files and folders that the person has opened to us.
  const approved = createApprovedPaths({ userDataFolder: app.getPath('userData') })
  const fileNeighbours = { ...noFileNeighbours, projects: { ...projectList, ...projectPaths } }
  const fileAccess = createFileAccess({ home, env, approved, neighbours: fileNeighbours })
  const permissionMoment = createPermissionMoment({
    file: join(dataFolder, 'permission-moment.json'),
    ...files,
  })

  const projects = createProjects({
    home,
    dataFolder,
    userDataFolder: app.getPath('userData'),
    platform,
    ensureTarquenDirAsync,
    ...files,
    ...trace,
    logTelemetry,
    projectList,
    projectPaths,
    approved,
    fileAccess,
    setup: projectSetup,
    permissionMoment,
    sendChatEvent: (page, event) => chat.sendChatEvent(page, event),
    neighbours: projectsNeighbours,
  })
  void projects.folderAccess.grantAllFolderAccessRoots()
  projectsFeature<BrowserWindow>({
    bridge,
    home,
    env,
    platform,
    projects,
    approved,
    fileAccess,
    setup: projectSetup,
    folderDialogs: createFolderDialogs({ home, settings, ...projectList }),
    dialog,
    windows: openWindows,
    openPath: shell.openPath,
    isTrustedSender,
    memberLifecycleRoute: createMemberLifecycleRoute({ isTrustedSender, ...projects }),
    logTelemetry,
    neighbours: projectsNeighbours,
  })

  installersFeature({
    bridge,
    isTrustedSender,
    ...createConfirmations(tickets),
    installBootstrapTool: createBootstrapInstall({
      settings,
      agentPathEnv,
      runProcessCapture,
      defaultSpawnCwdAsync,
      logFolder: join(app.getPath('userData'), 'bootstrap-logs'),
    }),
    forgetReadiness() {
      nuvroCli.forgetNuvroCliReadiness()
      engines.clearCliReadinessCache()
    },
  })
  clipboardFeature({ bridge, clipboard, isTrustedSender })
  permissionsFeature({
    bridge,
    platform,
    openExternal: shell.openExternal,
    permissionMoment,
    ...pageNeighbours,
  })

  // Chats and the engines that answer them.
  const ownership = createWindowChatOwnership({ changed: threadId => chatWindows.tellWindows(threadId) })
  const shownChats = createShownChats()
  const chatWindows = chatWindowsFeature({ bridge, isTrustedSender, ownership, shownChats, ...windows })
  const chat: Chat = createChat({
    push: (page, event) => bridge.push(page, 'onChatEvent', event),
    ownership,
    logTelemetry,
    ...requests,
  })

  // Saved chats and the receipts of their turns.
  const threadNeighbours = {
    ...noThreadNeighbours,
    projects: {
      async projectFolder(projectId: string) {
        const project = (await projectList.readProjectsAsync()).find(({ id }) => id === projectId)
        return resolveProjectDirectoryAsync(project?.path)
      },
    },
  }
  const threads = createThreadStore({ dataFolder, ...files })
  const savedChats = { bridge, isTrustedSender, threads, ownership, neighbours: threadNeighbours }
  savedChatsFeature(savedChats)
  keptDeskChatsFeature(savedChats)
  const isOn = (setting = '') => /^(1|true|yes|on)$/i.test(setting)
  const receiptSettings = {
    receiptsFolder: join(dataFolder, 'receipts'),
    showInternalReceipts: isOn(env.TARQUEN_SHOW_INTERNAL_RECEIPTS),
  }
  turnReceiptsFeature({
    bridge,
    receipts: createTurnReceipts({
      ...receiptSettings,
      ...files,
      logTelemetry,
      sendChatEvent: chat.sendChatEvent,
      rules: noReceiptRules,
    }),
    buildImprovementStatus: createImprovementStatus({
      ...receiptSettings,
      telemetryFile: join(dataFolder, 'telemetry.jsonl'),
      allowTrainingReceipts: isOn(env.TARQUEN_ALLOW_TRAINING_RECEIPTS),
      loadLatestLocalCodexImproveReceipt: async () => null,
    }),
  })
  const engines = createEngines({
    home,
    env,
    appFolder: appPath,
    settings,
    logTelemetry,
    ...files,
    agentPathEnv,
    runProcessCapture,
    chat,
    requests,
    runningWork,
    account,
    fileAccess,
    projectPaths,
    neighbours: { ...noEngineNeighbours, threads },
  })
  const { abortChatRequest, endTurnsOf } = enginesFeature({
    bridge,
    env,
    chat,
    engines,
    ownership,
    requests,
  })
  windows.accompany({
    closed(pageId) {
      endTurnsOf(pageId)
      shownChats.close(pageId)
      ownership.close(pageId)
    },
  })
  bridge.answerTheRest(chat.sendChatEvent)
  protectWindowChatHandlers({ ipcMain, ownership, isTrustedSender, ...chat, abort: abortChatRequest })

  // What the system tells us.
  const hardenWebContents = createPageHardening({
    isTrustedRendererFrameUrl,
    openOrdinaryExternal: links.openOrdinaryExternal,
    ...pageNeighbours,
    print: isPackaged ? undefined : console.log,
  })
  app.on('web-contents-created', (_event, page) => hardenWebContents(page))
  applicationEvents({
    app,
    platform,
    logTelemetry,
    windows,
    openLink: handleNuvroAuthUrl,
    openMarkdownPath: () => {},
  })
  installQuitRoutine({
    app,
    turns: chat,
    ...telemetry,
    runningWork,
    closeBeforeQuit: [engines.programs.allEnded],
  })
  trace.writeLaunchTrace('main-loaded')

  /** Starts work and waits for none of it, so that the first window paints as early as it can. */
  function readyStep(): void {
    boot.markSince('appReadyMs')
    trace.writeLaunchTrace('app-when-ready', { userData: app.getPath('userData'), cwd: process.cwd() })
    if (env.TARQUEN_KEYCHAIN_GUARD_SMOKE === '1') {
      answerKeychainSelfTest(env)
      return
    }
    configureSessionSecurity({
      session: session.defaultSession,
      windows: openWindows,
      isTrustedRendererFrameUrl,
      buildCspHeader: createCspHeaderBuilder({
        devOrigin,
        devConnectSources: () => env.TARQUEN_DEV_CONNECT_SRC,
      }),
      ...pageNeighbours,
    })
    if (!isLocalPreview(appPath)) app.setAsDefaultProtocolClient('nuvro')
    windows.createWindow()
    boot.markSince('createWindowMs')
    account.startNuvroSessionRenewLoop()
    scheduleCachePurge({ app, session, logTelemetry, explicitUserDataDir })
    trace.writeLaunchTrace('app-when-ready-done')
  }
  app.once('ready', guardReadyStep(readyStep, { ...trace, ...telemetry, dialog, exit: app.exit }))
}

function answerKeychainSelfTest(env: NodeJS.ProcessEnv): void {
  const ok = app.commandLine.hasSwitch(MOCK_KEYCHAIN)
  const allowRealKeychain = env.TARQUEN_ALLOW_MAC_KEYCHAIN === '1'
  console.log(
    JSON.stringify({
      ok,
      smoke: 'keychain-guard-smoke',
      hasMockKeychainSwitch: ok,
      allowRealKeychain,
    }),
  )
  app.exit(ok ? 0 : 1)
}
