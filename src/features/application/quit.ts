/**
 * How the application ends: what was said reaches the windows, every open turn is closed in the log, the log reaches
 * the disk, and everything that still runs is told to end.
 */
import type { RunningWork } from '../../lib/application/requests/runningWork'

export interface OpenTurns {
  /** Sends the text that still waits to be sent. */
  flushText(): void
  endAll(outcome: { ok: false; aborted: true; status: 'app_quit'; abortSource: 'app_quit' }): void
}

export interface QuitNeeds {
  app: {
    on(event: 'before-quit', listener: (event: { preventDefault(): void }) => void): unknown
    quit(): void
  }
  turns: OpenTurns
  telemetryWriter: { flushSync(): void }
  runningWork: Pick<RunningWork, 'endUpkeep' | 'endAll'>
  /** What the quit waits for, once. Each has a limit of its own. */
  closeBeforeQuit?: (() => Promise<unknown>)[]
}

export function installQuitRoutine({
  app,
  turns,
  telemetryWriter,
  runningWork,
  closeBeforeQuit = [],
}: QuitNeeds): void {
  let closing = false

  app.on('before-quit', event => {
    for (const step of [
      () => runningWork.endUpkeep(),
      () => turns.flushText(),
      () => turns.endAll({ ok: false, aborted: true, status: 'app_quit', abortSource: 'app_quit' }),
      () => telemetryWriter.flushSync(),
      () => runningWork.endAll(),
    ]) {
      try {
        step()
      } catch (error) {
        // The steps after it still have to run.
        console.error(error)
      }
    }
    if (closing) return
    closing = true
    event.preventDefault()
    void Promise.allSettled(closeBeforeQuit.map(async close => close())).then(() => app.quit())
  })
}
