/**
 * What the application consists of, in the order in which it is put together; `assembly/` has the parts. All of it is
 * one synchronous pass: no window exists before the ready step at the end, so every handler finds whatever it needs.
 */
import { app, dialog, session } from '../shell'
import { assembleAccount } from './assembly/account'
import { assembleChats, type Chats } from './assembly/chats'
import { assembleServices } from './assembly/services'
import { assembleTrust } from './assembly/trust'
import { assembleWindows } from './assembly/windows'
import { assembleWorkspace } from './assembly/workspace'
import { applicationEvents } from './features/application/events'
import { installQuitRoutine } from './features/application/quit'
import { createPageHardening } from './features/security/pageHardening'
import { MOCK_KEYCHAIN } from './lib/application/startup/browserSwitches'
import { scheduleCachePurge } from './lib/application/startup/cachePurge'
import { isLocalPreview } from './lib/application/startup/localPreview'
import { guardReadyStep } from './lib/application/startup/readyStep'
import type { Launch } from './main'

export function startApplication(launch: Launch): void {
  const { appPath, boot, env, explicitUserDataDir, isPackaged, platform, telemetry, trace } = launch
  const made = { account: () => account, chat: () => chats.chat, engines: () => chats.engines }

  const trust = assembleTrust(launch)
  const windows = assembleWindows(launch, trust)
  const services = assembleServices(launch, made)
  const { account, links, handleNuvroAuthUrl } = assembleAccount(launch, trust, services, made.engines)
  const { fileAccess } = assembleWorkspace(launch, trust, services, made)
  const chats: Chats = assembleChats(launch, trust, services, { windows, account, fileAccess })
  trust.bridge.answerTheRest(chats.chat.sendChatEvent)
  chats.guardChatStarts()

  const hardenWebContents = createPageHardening({
    ...trust,
    ...trust.neighbours,
    openOrdinaryExternal: links.openOrdinaryExternal,
    print: isPackaged ? undefined : console.log,
  })
  app.on('web-contents-created', (_event, page) => hardenWebContents(page))
  applicationEvents({
    app,
    platform,
    windows,
    openLink: handleNuvroAuthUrl,
    openMarkdownPath: () => {},
    ...telemetry,
  })
  installQuitRoutine({
    app,
    turns: chats.chat,
    closeBeforeQuit: [chats.engines.programs.allEnded],
    ...telemetry,
    ...services,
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
    trust.secureSession()
    if (!isLocalPreview(appPath)) app.setAsDefaultProtocolClient('nuvro')
    windows.createWindow()
    boot.markSince('createWindowMs')
    account.startNuvroSessionRenewLoop()
    scheduleCachePurge({ app, session, explicitUserDataDir, ...telemetry })
    trace.writeLaunchTrace('app-when-ready-done')
  }
  app.once('ready', guardReadyStep(readyStep, { dialog, exit: app.exit, ...telemetry, ...trace }))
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
