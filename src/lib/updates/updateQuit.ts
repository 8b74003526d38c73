/**
 * The quit that installs an update. Nothing is shown or stopped until the installer is ready. Then it is an ordinary
 * quit, except that nothing can delay it for long.
 */
import type { TelemetryLog } from '../telemetry/telemetryLog'

export const UPDATE_QUIT_READY_WAIT_MS = 90_000
export const UPDATE_QUIT_READY_POLL_MS = 200
/** Longer than any delay of an ordinary quit, so that this comes first. */
export const UPDATE_QUIT_FORCE_EXIT_MS = 5000
export const UPDATE_QUIT_STUCK_MS = 30_000

export type GiveUpReason = 'not-ready' | 'quit-and-install-failed' | 'stuck' | 'updater-error'

export interface UpdateQuitNeeds {
  updateInstallerReady: () => boolean
  beforeHandOver: () => void
  quitAndInstall: () => void
  /** The application doesn't quit after all. */
  gaveUp: (reason: GiveUpReason) => void
  exit: (code: number) => void
  telemetry: Pick<TelemetryLog, 'logTelemetry' | 'rawEmitBootTelemetry'>
}

export function createUpdateQuit(needs: UpdateQuitNeeds) {
  const { logTelemetry, rawEmitBootTelemetry: logAtOnce } = needs.telemetry
  let stage: 'none' | 'waiting' | 'handed-over' | 'leaving' = 'none'
  let requestedAt = 0
  /** Ends the current stage, unless something else does so first. */
  let timer: NodeJS.Timeout | undefined

  function enter(next: typeof stage, afterMs = 0, then?: () => void) {
    stage = next
    clearTimeout(timer)
    timer = then && setTimeout(then, afterMs).unref()
  }
  const waitMs = () => Date.now() - requestedAt

  function waitForInstallerReady() {
    if (needs.updateInstallerReady()) handOver()
    else if (waitMs() >= UPDATE_QUIT_READY_WAIT_MS) abandonUpdateQuit('not-ready')
    else enter('waiting', UPDATE_QUIT_READY_POLL_MS, waitForInstallerReady)
  }

  function handOver() {
    const waited = { waitMs: waitMs() }
    // The notice promises a return, so it must not stay if the application never quits.
    enter('handed-over', UPDATE_QUIT_STUCK_MS, () => abandonUpdateQuit('stuck'))
    needs.beforeHandOver()
    logAtOnce('update_quit_handed_over', waited)
    try {
      needs.quitAndInstall()
    } catch {
      abandonUpdateQuit('quit-and-install-failed')
    }
  }

  /** Has no effect once the application is quitting, as the installer has taken over. */
  function abandonUpdateQuit(reason: GiveUpReason): void {
    if (stage === 'none' || stage === 'leaving') return
    logTelemetry('update_quit_abandoned', { waitMs: waitMs(), handedOver: stage === 'handed-over' })
    enter('none')
    needs.gaveUp(reason)
  }

  return {
    abandonUpdateQuit,
    isUpdateQuit: () => stage === 'handed-over' || stage === 'leaving',

    startUpdateQuit(): void {
      if (stage !== 'none') return
      requestedAt = Date.now()
      waitForInstallerReady()
    },

    /** Makes sure that the process ends. Called for every announced quit. */
    aboutToQuit(): void {
      if (stage !== 'handed-over') return
      const quitSeenAt = Date.now()
      enter('leaving', UPDATE_QUIT_FORCE_EXIT_MS, () => {
        logAtOnce('update_quit_forced', { ms: Date.now() - quitSeenAt })
        needs.exit(0)
      })
    },
  }
}
