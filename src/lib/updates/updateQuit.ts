/**
 * The quit that installs an update. Nothing is shown or stopped until the installer can take over; from then on it is
 * an ordinary quit, except that nobody can hold it for long.
 */
import type { TelemetryLog } from '../telemetry/telemetryLog'

export const UPDATE_QUIT_READY_WAIT_MS = 90_000
export const UPDATE_QUIT_READY_POLL_MS = 200
/** Longer than an ordinary quit waits for anything, so that it has its chance first. */
export const UPDATE_QUIT_FORCE_EXIT_MS = 5000
export const UPDATE_QUIT_STUCK_MS = 30_000

export type GiveUpReason = 'not-ready' | 'quit-and-install-failed' | 'stuck' | 'updater-error'

export interface UpdateQuitNeeds {
  updateInstallerReady: () => boolean
  beforeHandOver: () => void
  quitAndInstall: () => void
  /** The application stays after all. */
  gaveUp: (reason: GiveUpReason) => void
  exit: (code: number) => void
  telemetry: Pick<TelemetryLog, 'logTelemetry' | 'rawEmitBootTelemetry'>
}

export function createUpdateQuit(needs: UpdateQuitNeeds) {
  const { logTelemetry, rawEmitBootTelemetry: logAtOnce } = needs.telemetry
  let stage: 'none' | 'waiting' | 'handed-over' | 'leaving' = 'none'
  let requestedAt = 0
  /** What ends the present stage, unless something else does so first. */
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
    // A notice that promises a return must not stay up over an application that never left.
    enter('handed-over', UPDATE_QUIT_STUCK_MS, () => abandonUpdateQuit('stuck'))
    needs.beforeHandOver()
    logAtOnce('update_quit_handed_over', waited)
    try {
      needs.quitAndInstall()
    } catch {
      abandonUpdateQuit('quit-and-install-failed')
    }
  }

  /** Too late once the application is leaving: the installer has taken over. */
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

    /** The backstop, for every announcement of a quit. */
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
