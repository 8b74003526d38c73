/** The application as a whole: how it starts, what the system hands it, how it ends. */
import { EventEmitter, once } from 'node:events'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { commandLine } from './commandLine'
import { dock, keepBadge } from './dock'
import { ShellEvent } from './events'
import { isPackaged } from './isPackaged'
import { openWindows } from './openWindows'
import { appPath, getPath, setPath } from './paths'
import { getProcessIds, getProcessMetrics } from './processMetrics'
import { setAsDefaultProtocolClient } from './protocolClient'
import { createSingleInstance } from './singleInstance'
import { beforeReady, engineInUse, engineStarted } from './startEngine'
import type { WebContents } from './webContents'
import type { BrowserWindow } from './window'

interface AppEvents {
  'will-finish-launching': []
  ready: []
  /** `wasTaken`: the last window vanished without anybody having closed it. */
  'window-all-closed': [wasTaken: boolean]
  /** The browser ended without having been told to, and all windows with it. */
  'browser-lost': []
  /** On macOS: the application's icon was clicked. */
  activate: []
  /**
   * The person chose to quit. If a listener prevents it, nothing happens. A quit for any other reason doesn't emit
   * this.
   */
  'quit-chosen': [event: ShellEvent]
  'before-quit': [event: ShellEvent]
  'will-quit': [event: ShellEvent]
  quit: [event: ShellEvent, exitCode: number]
  'second-instance': [event: ShellEvent, argv: string[], workingDirectory: string]
  'open-url': [event: ShellEvent, url: string]
  /** The file manager of macOS opened a file with the application. It does so only for bundled applications. */
  'open-file': [event: ShellEvent, path: string]
  'web-contents-created': [event: ShellEvent, webContents: WebContents]
  'browser-window-created': [event: ShellEvent, window: BrowserWindow]
}

const manifest = JSON.parse(readFileSync(join(appPath, 'package.json'), 'utf8')) as Record<string, string>
/** How long the windows may take to close when the application quits. */
const CLOSE_PATIENCE_MS = 2000

const name = manifest.productName ?? manifest.name ?? ''
let ready = false
let quitting = false

const instance = createSingleInstance({
  userData: () => getPath('userData'),
  async secondInstance(argv, workingDirectory) {
    // Another copy can start, and be refused, while this one still starts and nobody listens yet.
    await app.whenReady()
    app.emit('second-instance', new ShellEvent(), argv, workingDirectory)
    openLinks(argv)
  },
})

class App extends EventEmitter<AppEvents> {
  readonly commandLine = commandLine
  readonly getPath = getPath
  readonly setPath = setPath
  readonly setAsDefaultProtocolClient = setAsDefaultProtocolClient
  readonly requestSingleInstanceLock = instance.requestSingleInstanceLock
  /** To be called once this copy is sure to end: a new copy then waits for that instead of handing over to it. */
  readonly letNextCopyWait = instance.letNextCopyWait
  readonly isPackaged = isPackaged
  readonly dock = dock
  readonly getProcessIds = getProcessIds
  readonly getProcessMetrics = getProcessMetrics

  /** The folder of the application's manifest. */
  getAppPath = () => appPath
  getVersion = () => manifest.version ?? ''
  getName = () => name

  isReady = () => ready
  whenReady(): Promise<void> {
    return ready ? Promise.resolve() : new Promise(resolve => this.once('ready', resolve))
  }

  /** Asks the listeners, closes the windows, asks the listeners once more and ends the process. */
  quit(): void {
    if (quitting) return
    const asked = new ShellEvent()
    this.emit('before-quit', asked)
    if (asked.defaultPrevented) return
    quitting = true
    void leave()
  }

  /** Quits because the person chose "Quit" in a menu. */
  quitChosen(): void {
    const chosen = new ShellEvent()
    this.emit('quit-chosen', chosen)
    if (!chosen.defaultPrevented) this.quit()
  }

  /** Ends the process without asking anybody. */
  exit(exitCode = 0): never {
    // The browser sees us go and ends by itself.
    process.exit(exitCode)
  }
}

export const app = new App()

app.on('browser-window-created', (_event, window) => keepBadge(window))

beforeReady(async engine => engine.onActivate(() => app.emit('activate')))

// The windows report that they closed only after this. A browser that ends before the application is ready is a failed
// start.
beforeReady(async ({ closed }) => void closed.then(() => ready && !quitting && app.emit('browser-lost')))

void engineStarted.then(() => {
  process.on('SIGTERM', () => app.quit())
  process.on('SIGINT', () => app.quit())
  process.on('SIGHUP', () => app.quit())
  app.emit('will-finish-launching')
  openLinks(process.argv)
  ready = true
  app.emit('ready')
})

/** Called by the window that was the last one. */
export function lastWindowClosed(wasTaken: boolean): void {
  if (quitting) return
  if (!app.emit('window-all-closed', wasTaken)) app.quit()
}

async function leave() {
  const closed = Promise.all(
    [...openWindows].map(window => {
      const over = once(window, 'closed')
      window.close()
      return over
    }),
  ).then(() => true)
  const inTime = () => Promise.race([closed, sleep(CLOSE_PATIENCE_MS)])
  // A page that hangs, or a question that the browser asks over it, must not keep the application from quitting.
  if (!(await inTime())) {
    await endEngine()
    await inTime()
  }
  const asked = new ShellEvent()
  app.emit('will-quit', asked)
  if (asked.defaultPrevented) {
    quitting = false
    return
  }
  app.emit('quit', new ShellEvent(), 0)
  await endEngine()
  process.exit(0)
}

async function endEngine() {
  const engine = await engineInUse()?.catch(() => undefined)
  await engine?.quit()
}

/**
 * Emits `open-url` for links in the arguments. Except on macOS, a system passes a link to the program as an argument.
 */
function openLinks(argv: string[]) {
  for (const argument of argv.slice(2))
    if (/^[a-z][a-z\d+.-]*:\/\//i.test(argument)) app.emit('open-url', new ShellEvent(), argument)
}
