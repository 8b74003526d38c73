import type { BrowserWindow } from '../../../shell'
import type { WriteLaunchTrace } from '../../lib/application/startup/launchTrace'

/** Writes the events of a window and its page to the launch trace. */
export function traceWindow(window: BrowserWindow, trace: WriteLaunchTrace): void {
  const page = window.webContents
  window.once('ready-to-show', () => trace('window-ready-to-show'))
  window.once('show', () => trace('window-show'))
  window.once('closed', () => trace('window-closed'))
  page.on('did-start-loading', () => trace('webcontents-did-start-loading'))
  page.on('did-finish-load', () => trace('webcontents-did-finish-load', { url: page.getURL() }))
  page.on('did-fail-load', (_event, errorCode, errorDescription, validatedURL) =>
    trace('webcontents-did-fail-load', { errorCode, errorDescription, validatedURL }),
  )
  page.on('render-process-gone', (_event, details) => trace('render-process-gone', details))
  page.on('console-message', ({ level, message, lineNumber, sourceId }) =>
    trace('renderer-console-message', { level, message, line: lineNumber, sourceId }),
  )
}
