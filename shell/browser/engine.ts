/**
 * The running browser that draws the application's windows. It works on a profile folder of the application's own,
 * speaks to nobody but this process and ends with it: when the pipe between them closes, it quits.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileServerPort } from '../fileServer'
import { removeDesktopIcon } from './desktopIcon'
import {
  type EngineWindow,
  type OpenWindow,
  placeWindow,
  type WindowLook,
  type WindowRequest,
} from './engineWindows'
import { handOn, isForPerson } from './handOn'
import { provideHostApp, seemsInstalled, startWithHost, withoutLauncherTools } from './hostApp'
import { type HostTokens, hostAddress, hostedWindows, newHostTokens } from './hostedWindows'
import { withLocaleFor } from './locale'
import { partitionBrowsers } from './partitionBrowsers'
import { plainWindows } from './plainWindows'
import { followPopUps } from './popUps'
import { DRIVEN, earlierBrowserGone, prepareProfile } from './profile'
import { connectProtocolPipe, type ProtocolSession } from './protocolPipe'
import { browserSwitches, ownAddresses } from './switches'
import { followTargets, gone } from './targets'

/**
 * Without a size given, a headless browser assumes a screen of 800 by 600, where a window has no room for its sidebar.
 */
const HEADLESS = ['--headless=new', '--screen-info={1920x1200}']

export type { EngineWindow, WindowLook } from './engineWindows'

export interface EngineOptions {
  /** The browser's program file. Undefined if the computer has none. */
  program: string | undefined
  /** The folder of the browser's profile: window storage, caches, cookies. */
  profileFolder: string
  /** If true, pages load and paint, but no window shows. */
  headless: boolean
  /** If true, windows host their views, provided the browser can do that. Otherwise they are plain windows. */
  hosted?: boolean
  /** What the first window looks like until somebody takes it over. */
  firstWindow?: WindowLook
  /** Further command-line switches, with their dashes. */
  switches?: string[]
}

export interface Engine {
  readonly headless: boolean
  readonly userAgent: string
  readonly pid: number | undefined
  /** Commands and events of the browser as a whole. */
  readonly browser: ProtocolSession
  /** Returns the session of any other target, by the id that the browser gave it. */
  session(id: string): ProtocolSession
  /** Opens a window without tabs or address bar, showing an empty page. */
  openWindow(request?: WindowRequest): Promise<EngineWindow>
  /** The page of the browser's own first window. It exists before any other page, and closes with that window. */
  readonly firstPage: Promise<ProtocolSession>
  /**
   * Returns an empty page that no window shows and that never paints. It lives as long as the browser, and tells what
   * only a page can: the look of the system, its displays, its clipboard.
   */
  hiddenPage(): Promise<ProtocolSession>
  /** On macOS: the application's icon was clicked. */
  onActivate(listener: () => void): void
  /** Settles when the browser has ended, however it ended. */
  readonly closed: Promise<void>
  quit(): Promise<void>
}

/** How long the browser may take to close its windows and write its profile before it is ended by force. */
const QUIT_PATIENCE_MS = 3000

export function launchEngine(options: EngineOptions): Promise<Engine> {
  const { hosted, headless, profileFolder } = options
  // On macOS a launcher of its own may start a web app. Opening the first window that way hasn't been tried there.
  const bringsWindow = hosted && !headless && process.platform !== 'darwin' && seemsInstalled(profileFolder)
  return launch(options, bringsWindow ? newHostTokens() : undefined)
}

/**
 * Starts the browser. If `tokens` are given, it opens the first host window by itself, sooner than it could be asked
 * to.
 */
async function launch(options: EngineOptions, tokens?: HostTokens): Promise<Engine> {
  const { headless, profileFolder, program } = options
  if (!program) throw new Error('No Chromium, Chrome, Edge or Brave was found on this computer.')
  prepareProfile(profileFolder)
  await earlierBrowserGone(profileFolder)
  const switches = [
    `--user-data-dir=${profileFolder}`,
    ...browserSwitches({
      platform: process.platform,
      runsAsRoot: process.getuid?.() === 0,
      hosted: options.hosted,
    }),
    ownAddresses(await fileServerPort()),
    ...(options.switches ?? []),
  ]
  const env = withLocaleFor(profileFolder, withoutLauncherTools(profileFolder))
  /**
   * Starts the browser's program. If called again, the new process hands over to the running browser. Both end when the
   * pipes to this process close.
   */
  const start = (...window: string[]) =>
    spawn(
      program,
      [...switches, DRIVEN, ...(headless ? HEADLESS : []), ...window],
      // The browser gets a process group of its own: Ctrl+C in a terminal reaches only the application, which then ends
      // the browser.
      { stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'], detached: true, env },
    )
  const firstRequest = { ...options.firstWindow, partition: '' }
  const child = start(
    ...(tokens ? startWithHost(hostAddress(tokens, 'started', firstRequest)) : ['--no-startup-window']),
  )
  const lastWords = listen(child)
  const closed = new Promise<void>(resolve => {
    child.on('exit', () => resolve())
    child.on('error', () => resolve())
  })
  const pipe = connectProtocolPipe(child.stdio[3] as Writable, child.stdio[4] as Readable)

  const activateListeners: (() => void)[] = []
  let isHosting = false
  const targets = followTargets({
    pipe,
    browserClosed: closed,
    uninvited(url) {
      if (process.platform !== 'darwin') return
      if (isForPerson(url, isHosting)) handOn(program, url)
      else for (const listener of activateListeners) listener()
    },
  })
  const partitions = partitionBrowsers(profileFolder, folder =>
    launchEngine({ ...options, profileFolder: folder, hosted: false, firstWindow: {} }),
  )
  let hidden: Promise<ProtocolSession> | undefined

  // These requests are all sent at once: none of them needs the answer to an earlier one.
  const hosts = hostedWindows({ pipe, targets, popUps: followPopUps(pipe), profileFolder })
  const isProvided = options.hosted ? provideHostApp(pipe) : Promise.resolve(false)
  void isProvided.then(removeDesktopIcon).catch(gone)
  const starting = tokens && hosts.started(tokens, firstRequest, isProvided)
  const greeting = Promise.all([
    pipe.send('Browser.getVersion'),
    isProvided,
    pipe.send('Target.setDiscoverTargets', { discover: true }),
  ])
  greeting.catch(gone)
  const started = await starting
  // If the browser was told to open an app that it doesn't have, it quits sooner or later. Start it again without.
  if (tokens && !started) return quit().then(() => launch(options))
  const [{ userAgent }, hosted] = await greeting.catch(() => {
    throw new Error(`The browser did not start: ${lastWords() || program}`)
  })
  isHosting = hosted
  const open: OpenWindow = hosted
    ? hosts.open
    : plainWindows({
        pipe,
        targets,
        profileFolder,
        headless,
        startAgain,
        openInPartition: partitions.openWindow,
      })
  /** The browser's first window, until `openWindow` hands it out. */
  let first: Promise<EngineWindow> | undefined = started?.window ?? open(firstRequest)
  const firstPage = first.then(({ page }) => page)
  firstPage.catch(gone)

  return {
    headless,
    userAgent,
    pid: child.pid,
    browser: pipe,
    session: pipe.session,
    firstPage,
    async openWindow(request = {}) {
      if (!first || (request.partition && !hosted)) return open(request)
      const waiting = first
      first = undefined
      const window = await waiting
      await Promise.all([
        window.setTitle(request.title ?? ''),
        request.bounds && placeWindow(window, request.bounds),
      ])
      return window
    },
    hiddenPage() {
      hidden ??= openHiddenPage().catch(error => {
        hidden = undefined
        throw error
      })
      return hidden
    },
    onActivate: listener => activateListeners.push(listener),
    closed,
    quit,
  }

  async function quit() {
    // If no answer comes, the browser has ended, or hangs.
    void pipe.send('Browser.close').catch(() => {})
    await partitions.quit()
    const ended = closed.then(() => true)
    if (await Promise.race([ended, sleep(QUIT_PATIENCE_MS)])) return
    endByForce(child)
    await closed
  }

  function startAgain(address: string) {
    const messenger = start(`--app=${address}`)
    listen(messenger)
    // Without a running browser to hand over to, this process would become a browser of its own.
    void closed.then(() => messenger.kill())
  }

  async function openHiddenPage(): Promise<ProtocolSession> {
    // The browser can't make a hidden page before it has had a visible one, nor once all windows have closed.
    await firstPage
    const { targetId } = await pipe.send('Target.createTarget', { url: 'about:blank', hidden: true })
    const { sessionId } = await pipe.send('Target.attachToTarget', { targetId, flatten: true })
    return pipe.session(sessionId)
  }
}

/** Returns a function that gives the browser's last output, for the error message if it doesn't start. */
function listen(child: ChildProcess): () => string {
  let said = ''
  child.on('error', error => {
    said = error.message
  })
  child.stderr?.on('data', (chunk: Buffer) => {
    said = (said + chunk).slice(-500)
  })
  const lines = () => said.split('\n').map(line => line.replace(/^\[.*?\] */, ''))
  return () => lines().filter(Boolean).slice(-2).join(' ')
}

function endByForce(child: ChildProcess) {
  try {
    if (process.platform === 'win32') child.kill()
    else process.kill(-child.pid!, 'SIGKILL')
  } catch {
    // The browser has just ended by itself.
  }
}
