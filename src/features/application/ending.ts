/**
 * What follows when something ends or is started again: a window, the browser, a second copy, the application itself.
 * The shell only tells of it. (Whether the person is asked first is endingQuestion.ts; a window that was lost alone is
 * brought back by windows/recovery.)
 */
import type { RunningWork } from '../../lib/application/requests/runningWork'
import { within } from '../../lib/base/async/within'
import { MINUTE_MS } from '../../lib/base/durations'

export interface OpenTurns {
  /** Sends the text that still waits to be sent. */
  flushText(): void
  endAll(outcome: { ok: false; aborted: true; status: 'app_quit'; abortSource: 'app_quit' }): void
}

export interface EndingNeeds {
  app: {
    on(event: 'before-quit', listener: (event: { preventDefault(): void }) => void): unknown
    on(event: 'browser-lost' | 'activate' | 'second-instance', listener: () => void): unknown
    on(event: 'window-all-closed', listener: (wasTaken: boolean) => void): unknown
    letNextCopyWait(): void
    quit(): void
  }
  platform: NodeJS.Platform
  windows: { hasAny(): boolean; createWindow(): unknown }
  /** Of every kind. */
  openWindows: () => readonly { farewell(): { heard: Promise<void>; over: Promise<void> } }[]
  turns: OpenTurns
  telemetryWriter: { flushSync(): void }
  runningWork: Pick<RunningWork, 'endUpkeep' | 'endAll' | 'list'>
  /** What a quit waits for, once. */
  beforeQuit: readonly (() => Promise<unknown>)[]
  /** For all of it together. The person may be starting the application again already. */
  limitMs?: number
}

export function installEnding({
  app,
  platform,
  windows,
  openWindows,
  turns,
  telemetryWriter,
  runningWork,
  beforeQuit,
  limitMs = 5000,
}: EndingNeeds): void {
  let isLeaving = false
  let hasLeft = false
  let nextLook: NodeJS.Timeout | undefined
  const openWhenNoneIs = () => void (isLeaving || windows.hasAny() || windows.createWindow())

  app.on('activate', openWhenNoneIs)
  app.on('second-instance', openWhenNoneIs)
  app.on('window-all-closed', wasTaken => {
    clearTimeout(nextLook)
    if (platform !== 'darwin') app.quit()
    else if (wasTaken) void quitWhenIdle()
  })
  // Nothing could open a window any more.
  app.on('browser-lost', () => app.quit())

  app.on('before-quit', event => {
    endWork()
    if (hasLeft) return
    event.preventDefault()
    // One end brings others along: with the browser go its windows, and each asks for a quit.
    if (isLeaving) return
    isLeaving = true
    app.letNextCopyWait()
    void within(limitMs, lastWords()).finally(() => {
      hasLeft = true
      app.quit()
    })
  })

  /**
   * On a Mac, the menu bar and the Dock's icon belong to a program of the browser's that only shows the windows. Its "Quit"
   * takes them away without a question, so what is at work may finish. What belongs to a page ends with it.
   */
  async function quitWhenIdle(): Promise<void> {
    const running = await runningWork.list()
    if (windows.hasAny()) return
    if (running.every(({ pageId }) => pageId !== undefined)) app.quit()
    else nextLook = setTimeout(quitWhenIdle, MINUTE_MS).unref()
  }

  function endWork(): void {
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
        // One failure mustn't stop the others.
        console.error(error)
      }
    }
  }

  /** The pages come first: what they hand over is still to be written. */
  async function lastWords(): Promise<void> {
    const farewells = openWindows().map(window => window.farewell())
    await Promise.all(farewells.map(({ heard }) => heard))
    await Promise.allSettled([
      ...farewells.map(({ over }) => over),
      ...beforeQuit.map(async close => close()),
    ])
  }
}
