/**
 * Restores a window's page when its process dies or hangs, and the window itself when the browser has lost it: with the
 * same content, without harming another window's page, and without a loop. Timers and answers come late, so each first
 * checks whether its hang, reload or replacement is still the current one.
 */
import type { BrowserWindow, dialog, ProcessMetric } from '../../../../shell'
import type { LogTelemetry } from '../../../lib/telemetry/logTelemetry'
import { ERROR_PAGE, RELOAD_TARGET } from '../../../lib/windows/recovery/errorPage'
import { createIncidentLog } from './incidentLog'
import { metricOf, ownedProcess, type Processes } from './pageProcess'

export interface RecoveryNeeds {
  /** Loads the application's page, whatever the window shows now. */
  reloadPage(): Promise<unknown>
  /** Opens another window in place of this one. */
  reopenWindow(): void
  /** Shared by all windows, as each reopened window has a new recovery. */
  mayReopen: RetryLimit
  dialog: Pick<typeof dialog, 'showMessageBox'>
  processes: Processes
  logTelemetry: LogTelemetry
  incidentContext: () => Parameters<LogTelemetry>[1]
}

interface Hang {
  since: number
  timer: NodeJS.Timeout
  /** Takes back the question. */
  over: AbortController
}

/** A hung process that is killed unless the reload succeeds in time. */
interface Replacement {
  process: ProcessMetric
  forced: boolean
  timer: NodeJS.Timeout
}

const RETRY_WINDOW_MS = 60_000
const MOST_RETRIES = 2
const ASK_AFTER_MS = 10_000
const GRACE_MS = 2000

export type RetryLimit = ReturnType<typeof createRetryLimit>

/** Allows a few attempts in a row, and then none for a while. */
export function createRetryLimit() {
  let tries: number[] = []
  return (): boolean => {
    tries = tries.filter(at => Date.now() - at < RETRY_WINDOW_MS)
    return tries.length < MOST_RETRIES && tries.push(Date.now()) > 0
  }
}

export function attachRendererRecovery(
  window: BrowserWindow,
  { reloadPage, reopenWindow, mayReopen, dialog, processes, logTelemetry, incidentContext }: RecoveryNeeds,
): void {
  const page = window.webContents
  const { log, recentShortcut } = createIncidentLog(page, logTelemetry, incidentContext)
  const mayReload = createRetryLimit()
  let loadGeneration = 0
  let showsErrorPage = false
  let hang: Hang | undefined
  let replacement: Replacement | undefined

  const isAlive = () => !window.isDestroyed() && !page.isDestroyed()

  page.on('render-process-gone', (_event, { reason, exitCode }) => {
    if (reason === 'clean-exit' || !isAlive()) return
    const requested = replacement?.forced === true
    cancelReplacement()
    const reloaded = requested ? reload() : reloadUnasked()
    const recovery = requested && { requestedRecovery: true }
    log('renderer_gone', { ...recentShortcut(), ...recovery, reason, exitCode, reloaded })
  })
  window.on('lost', (_event, { reason, exitCode }) => {
    const reopened = mayReopen()
    log('renderer_gone', { ...recentShortcut(), reason, exitCode, reloaded: reopened })
    // Opened before this window counts as closed, as closing the last window would end the application.
    if (reopened) reopenWindow()
  })
  page.on('will-navigate', (event, address) => {
    if (!showsErrorPage || address !== RELOAD_TARGET) return
    event.preventDefault()
    reload()
  })
  page.on('did-finish-load', cancelReplacement)
  window.on('unresponsive', () => {
    if (!isAlive() || hang || replacement) return
    const timer = setTimeout(() => offerReload(begun), ASK_AFTER_MS)
    const begun: Hang = { since: Date.now(), timer, over: new AbortController() }
    hang = begun
    log('renderer_unresponsive', diagnostics())
  })
  window.on('responsive', () => {
    if (!replacement?.forced) cancelReplacement()
    if (hang) log('renderer_responsive', lengthOf(hang))
    endHang()
  })
  window.once('closed', () => {
    cancelReplacement()
    endHang()
  })

  function reloadUnasked(): boolean {
    if (mayReload()) return reload()
    loadGeneration++
    endHang()
    showErrorPage()
    return false
  }

  function reload(): boolean {
    if (!isAlive()) return false
    const generation = ++loadGeneration
    endHang()
    showsErrorPage = false
    reloadPage().catch(() => generation === loadGeneration && !replacement?.forced && showErrorPage())
    return true
  }

  function showErrorPage(): void {
    if (!isAlive() || showsErrorPage) return
    showsErrorPage = true
    // If even this page fails, there is nothing simpler to show.
    window.loadURL(ERROR_PAGE).catch(() => {})
  }

  async function diagnostics() {
    const shortcut = recentShortcut()
    const pid = page.getOSProcessId()
    const metric = await metricOf(pid, processes)
    return {
      ...shortcut,
      ...(pid > 0 && { rendererPid: pid }),
      ...(metric && { workingSetKiB: metric.memory.workingSetSize }),
    }
  }

  /** Asks only once per hang, even if the person keeps waiting. */
  async function offerReload(asked: Hang): Promise<void> {
    const answer = await dialog
      .showMessageBox(window, {
        type: 'warning',
        title: 'Nuvro is not responding',
        message: 'Nuvro is not responding. Reload to try again.',
        buttons: ['Reload', 'Keep waiting'],
        defaultId: 0,
        cancelId: 1,
        signal: asked.over.signal,
      })
      .catch(() => undefined)
    if (answer?.response !== 0) return
    const process = await ownedProcess(page, processes)
    if (hang !== asked) return
    if (process) {
      const timer = setTimeout(() => replace(planned, asked), GRACE_MS)
      const planned: Replacement = { process, forced: false, timer }
      replacement = planned
    }
    log('renderer_reload_requested', lengthOf(asked))
    reload()
  }

  /** Kills the process, whose end reloads the page. */
  async function replace(planned: Replacement, cause: Hang): Promise<void> {
    const now = await ownedProcess(page, processes)
    if (replacement !== planned) return
    const { pid, creationTime } = planned.process
    planned.forced = now?.pid === pid && now.creationTime === creationTime && processes.terminate(pid)
    if (planned.forced) log('renderer_replacement_requested', lengthOf(cause))
    else cancelReplacement()
  }

  function endHang(): void {
    clearTimeout(hang?.timer)
    hang?.over.abort()
    hang = undefined
  }

  function cancelReplacement(): void {
    clearTimeout(replacement?.timer)
    replacement = undefined
  }
}

const lengthOf = ({ since }: Hang) => ({ hungMs: Math.max(Date.now() - since, 0) })
