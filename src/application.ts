/**
 * The application between its launch and its first window; `assembly/` has what it consists of. All of it is one
 * synchronous pass: no window exists before the ready step at the end, so every handler finds whatever it needs.
 */
import { app, dialog, Notification, powerMonitor, session } from '../shell'
import { assembleAreas } from './assembly'
import { applicationSlots } from './assembly/slots'
import { installEnding } from './features/application/ending'
import { applicationEvents } from './features/application/events'
import { scheduleCachePurge } from './lib/application/startup/cachePurge'
import { isLocalPreview } from './lib/application/startup/localPreview'
import { guardReadyStep } from './lib/application/startup/readyStep'
import { followTimeZone } from './lib/application/timeZone'
import type { Launch } from './main'

export async function startApplication(launch: Launch): Promise<void> {
  const { appPath, boot, env, explicitUserDataDir, platform, trace } = launch
  const { logTelemetry, rawEmitBootTelemetry, telemetryWriter } = launch.telemetry
  const { writeLaunchTrace } = trace

  const areas = assembleAreas(launch)
  const { account, application, chat, security, windows } = areas
  security.bridge.awaitLateAreas({ load: areas.all, tellChat: chat.turns.sendChatEvent })
  chat.guardChatStarts()
  boot.afterFirstPaint(areas.all)
  boot.afterFirstPaint(() => followTimeZone({ env, powerMonitor }))

  applicationEvents({
    app,
    argv: process.argv,
    openLink: account.handleNuvroAuthUrl,
    openMarkdownPath: applicationSlots(areas).openMarkdownPath,
    logTelemetry,
  })
  installEnding({
    app,
    platform,
    windows,
    openWindows: security.openWindows,
    turns: chat.turns,
    telemetryWriter,
    runningWork: application.runningWork,
    beforeQuit: application.beforeQuit,
  })
  writeLaunchTrace('main-loaded')

  /** Starts work and waits for none of it, so that the first window paints as early as it can. */
  function readyStep(): void {
    boot.markSince('appReadyMs')
    writeLaunchTrace('app-when-ready', { userData: app.getPath('userData'), cwd: process.cwd() })
    security.secureSession()
    if (!isLocalPreview(appPath)) app.setAsDefaultProtocolClient('nuvro')
    windows.openSaved()
    boot.markSince('createWindowMs')
    account.startNuvroSessionRenewLoop()
    scheduleCachePurge({ app, session, explicitUserDataDir, logTelemetry })
    writeLaunchTrace('app-when-ready-done')
  }
  app.once(
    'ready',
    guardReadyStep(readyStep, {
      dialog,
      Notification,
      exit: app.exit,
      rawEmitBootTelemetry,
      writeLaunchTrace,
    }),
  )
  if (launch.isSelfTest) (await import('./assembly/selfTests')).assembleSelfTests(areas)
}
