/** Chooses who shows a notification: the Linux desktop, else the browser for a window, else macOS itself. */
import { randomUUID } from 'node:crypto'
import { macScript, outputOf } from '../command'
import { openWindows } from '../openWindows'
import { runningEngine } from '../startEngine'
import type { BrowserWindow } from '../window'
import { surfaceOf } from '../windowSurface'
import type { NotificationOptions, Outcome, ShownNotice } from '.'

export async function showNotice(options: NotificationOptions): Promise<ShownNotice> {
  if (process.platform === 'linux') {
    const { showOnDesktop } = await import('./linux')
    // Some desktops have no service for notifications.
    const shown = await showOnDesktop(options).catch(() => undefined)
    if (shown) return shown
  }
  const [window] = openWindows
  if (window) return showInBrowser(window, options)
  if (process.platform === 'darwin') return showWithoutWindow(options)
  throw new Error('There is nobody to show a notice.')
}

async function showInBrowser(
  window: BrowserWindow,
  { title, body, silent }: NotificationOptions,
): Promise<ShownNotice> {
  const [surface, { browser }] = await Promise.all([surfaceOf(window), runningEngine()])
  await browser.send('Browser.setPermission', {
    origin: (await surface.run('location.origin')) as string,
    permission: { name: 'notifications' },
    setting: 'granted',
  })
  const id = JSON.stringify(randomUUID())
  await surface.run(`(${post})(${id}, ${JSON.stringify(title)}, ${JSON.stringify({ body, silent })})`)
  const outcome = surface.run(`notices[${id}].outcome.finally(() => delete notices[${id}])`)
  return {
    // If the window's document has gone, nobody reports the outcome any more.
    outcome: outcome.catch(() => 'close') as Promise<Outcome>,
    close: () => surface.run(`notices[${id}]?.end('close')`),
  }
}

/** This script runs in the window. */
const post = `(id, title, options) => new Promise((shown, failed) => {
  const notice = new Notification(title, options)
  const { promise: outcome, resolve } = Promise.withResolvers()
  const end = how => {
    resolve(how)
    notice.close()
  }
  globalThis.notices ??= {}
  notices[id] = { outcome, end }
  notice.onshow = () => shown()
  notice.onerror = () => failed(new Error('The browser refused the notice.'))
  notice.onclick = () => end('click')
  notice.onclose = () => end('close')
})`

/** Shows a notification without the browser. macOS doesn't report how it ends, and can't remove it. */
async function showWithoutWindow({ title, body = '', silent }: NotificationOptions): Promise<ShownNotice> {
  const script = `function run([title, body, sound]) {
    const app = Application.currentApplication()
    app.includeStandardAdditions = true
    app.displayNotification(body, sound ? { withTitle: title, soundName: sound } : { withTitle: title })
  }`
  await outputOf(macScript(script, title, body, silent ? '' : 'default'))
  return { outcome: Promise.resolve('close'), close: async () => {} }
}
