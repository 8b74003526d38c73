/**
 * How the application updates itself. Only the guard against a start during the installation runs earlier (main.ts).
 */
import { join } from 'node:path'
import { app } from '../../shell'
import { updatesFeature } from '../features/updates/updates'
import { isLocalPreview } from '../lib/application/startup/localPreview'
import { createUpdateClient } from '../lib/updates/client/updateClient'
import { defaultUpdateFeedUrl, isIsolatedUpdateTest, resolveUpdateFeedUrl } from '../lib/updates/feedUrl'
import { createHandoff } from '../lib/updates/handoff/handoff'
import { type BuildKind, createUpdater, type Updater } from '../lib/updates/updater'
import { createUpdateState } from '../lib/updates/updateState'
import type { Launch } from '../main'
import type { Areas } from '.'

export type UpdatesArea = Pick<Updater, 'updateStatus' | 'checkForUpdatesNow' | 'installUpdate'>

export function assembleUpdates({ launch, application, security: { bridge }, windows }: Areas): UpdatesArea {
  const { appPath, env, machine, telemetry, updateHandoffDir } = launch
  const { logTelemetry } = telemetry
  const version = app.getVersion()
  const userData = app.getPath('userData')
  const isolatedTest = isIsolatedUpdateTest(env, userData)
  const feedUrl = resolveUpdateFeedUrl(env.TARQUEN_UPDATE_FEED_URL, {
    packaged: launch.isPackaged,
    isolatedTest,
    defaultFeed: defaultUpdateFeedUrl(machine.platform),
  })

  const updater = createUpdater({
    build: buildKind(launch, isolatedTest),
    state: createUpdateState({
      feedUrl,
      currentVersion: version,
      broadcastUpdateState: status => bridge.push(windows.pages(), 'onUpdateEvent', status),
      logTelemetry,
    }),
    openClient: listener =>
      createUpdateClient({
        appPath,
        currentVersion: version,
        feedUrl,
        scripts: application.scripts,
        // Leaves out a link that opened this launch, as it was handled already.
        launch: { args: process.argv.slice(2).filter(arg => !arg.includes('://')), env, cwd: process.cwd() },
        installerLog: join(userData, 'update-installer.log'),
        listener,
      }),
    handoff: updateHandoffDir
      ? createHandoff({ folder: updateHandoffDir, version, machine, env, appPath, logTelemetry })
      : null,
    app: { quit: () => app.quit(), exit: app.exit },
    telemetry,
  })
  updatesFeature({
    bridge,
    updater,
    async mayRestart(message) {
      const window = windows.windowOf(message)
      return window !== null && windows.mayEnd(window, 'update')
    },
  })
  // Runs before listeners that might delay the quit or throw. It only sets a timer, so they lose nothing.
  app.prependListener('before-quit', updater.aboutToQuit)
  process.once('exit', code => code === 0 && updater.exiting())
  updater.startAutoUpdateLoop()
  return updater
}

function buildKind({ appPath, isPackaged, invisible }: Launch, isolatedTest: boolean): BuildKind {
  if (isLocalPreview(appPath)) return 'local-preview'
  if (!isPackaged) return 'development'
  return invisible.testRun && !isolatedTest ? 'test-copy' : 'released'
}
