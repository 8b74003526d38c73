/** Keeps the application up to date: when to check, how the client's events change the status, and the restart. */
import type { Result, UpdateStatus } from '../../types'
import { refuse } from '../base/answers'
import { singleFlight } from '../base/async/singleFlight'
import { HOUR_MS } from '../base/durations'
import { codeOf } from '../base/errors'
import type { UpdateClient, UpdateListener } from './client/updateClient'
import type { Handoff } from './handoff/handoff'
import { createUpdateQuit, type UpdateQuitNeeds } from './updateQuit'
import type { UpdateState } from './updateState'
import {
  isMissingAppUpdateConfigError,
  UPDATE_UNSUPPORTED_MESSAGE,
  updateErrorMessage,
} from './updateSupport'

export const UPDATE_CHECK_DELAY_MS = 15_000
export const UPDATE_CHECK_INTERVAL_MS = 4 * HOUR_MS

const NOT_READY_MESSAGE = 'The update is still getting ready. Try again in a minute.'
const DID_NOT_START_MESSAGE = 'The update did not start. Quit Nuvro and open it again.'
const UNAVAILABLE_MESSAGE = 'Auto-update is unavailable in this build.'

const DISABLED_BECAUSE = {
  'local-preview': 'This local preview updates manually.',
  development: 'Auto-update is disabled in development builds.',
  // An update would replace the folder of the copy that the person works in.
  'test-copy': UNAVAILABLE_MESSAGE,
}

export type BuildKind = 'released' | keyof typeof DISABLED_BECAUSE

export interface UpdaterNeeds {
  build: BuildKind
  state: UpdateState
  openClient: (listener: UpdateListener) => UpdateClient
  /** Null for a copy that isn't updated. */
  handoff: Handoff | null
  app: { quit(): void; exit(code: number): void }
  telemetry: UpdateQuitNeeds['telemetry']
}

export type Updater = ReturnType<typeof createUpdater>

export function createUpdater({ build, state, openClient, handoff, app, telemetry }: UpdaterNeeds) {
  const { updateStatus, setUpdateState } = state
  const timers: NodeJS.Timeout[] = []
  let client: UpdateClient | undefined

  const quit = createUpdateQuit({
    updateInstallerReady: () => client?.isInstallerReady() ?? false,
    beforeHandOver: () => handoff?.begin(updateStatus().downloadedVersion),
    quitAndInstall() {
      client?.confirmInstallable()
      app.quit()
    },
    gaveUp(reason) {
      handoff?.abandon()
      // A real error stays visible.
      if (updateStatus().status !== 'installing') return
      const error = reason === 'not-ready' ? NOT_READY_MESSAGE : DID_NOT_START_MESSAGE
      setUpdateState({ status: 'downloaded', error })
    },
    exit: app.exit,
    telemetry,
  })

  const listener: UpdateListener = {
    checking: () => setUpdateState({ status: 'checking', error: null, checkedAt: Date.now() }),
    upToDate: () => setUpdateState({ status: 'idle', error: null, checkedAt: Date.now() }),
    available: availableVersion => setUpdateState({ status: 'available', availableVersion, error: null }),
    progress: progress => setUpdateState({ status: 'downloading', progress }),
    downloaded: downloadedVersion =>
      setUpdateState({ status: 'downloaded', downloadedVersion, downloadedAt: Date.now(), error: null }),
    failed(error) {
      setUpdateFailureState(error, 'event')
      quit.abandonUpdateQuit('updater-error')
    },
  }

  function configureAutoUpdater() {
    if (build !== 'released') return setUpdateState({ status: 'disabled', error: DISABLED_BECAUSE[build] })
    try {
      client = openClient(listener)
      setUpdateState({ enabled: true, status: 'idle', error: null })
    } catch (error) {
      setUpdateFailureState(error, 'configure')
    }
  }

  function setUpdateFailureState(error: unknown, phase: 'configure' | 'check' | 'event') {
    const { status, currentVersion, feedUrl } = updateStatus()
    if (status === 'unsupported') return
    if (!isMissingAppUpdateConfigError(error))
      return setUpdateState({ status: 'error', error: updateErrorMessage(error) })

    for (const timer of timers) clearTimeout(timer)
    const why = { phase, reason: 'missing_app_update_yml', code: codeOf(error) || null }
    telemetry.logTelemetry('update_unsupported_build', { ...why, currentVersion, feedUrl })
    setUpdateState({
      enabled: false,
      status: 'unsupported',
      availableVersion: null,
      downloadedVersion: null,
      progress: undefined,
      error: UPDATE_UNSUPPORTED_MESSAGE,
    })
  }

  const checkForUpdatesNow = singleFlight(async (): Promise<UpdateStatus> => {
    const { enabled, status } = updateStatus()
    // Another download would delete the one that is ready, and a failed check would cancel the restart.
    if (enabled && status !== 'downloaded' && status !== 'installing')
      await client?.check().catch(error => setUpdateFailureState(error, 'check'))
    return updateStatus()
  })

  return {
    updateStatus,
    checkForUpdatesNow,
    aboutToQuit: quit.aboutToQuit,

    startAutoUpdateLoop(): void {
      handoff?.finish()
      configureAutoUpdater()
      if (!updateStatus().enabled) return
      timers.push(
        setTimeout(checkForUpdatesNow, UPDATE_CHECK_DELAY_MS).unref(),
        setInterval(checkForUpdatesNow, UPDATE_CHECK_INTERVAL_MS).unref(),
      )
    },

    installUpdate(): Result {
      const { status } = updateStatus()
      if (status === 'unsupported') return refuse(UPDATE_UNSUPPORTED_MESSAGE)
      if (build === 'test-copy') return refuse(UNAVAILABLE_MESSAGE)
      if (status !== 'downloaded') return refuse('No downloaded update is ready to install.')
      setUpdateState({ status: 'installing', error: null })
      // Sends the answer first. If the update fails in between, there is no reason to quit.
      setImmediate(() => updateStatus().status === 'installing' && quit.startUpdateQuit())
      return { ok: true }
    },

    /** Called when the process ends. Any quit installs a ready update, but only a restart to update starts again. */
    exiting: (): void => client?.installAfterExit({ relaunch: quit.isUpdateQuit() }),
  }
}
