/**
 * The built application, running for one test and driven through its pages:
 *
 *     const app = await startApplication()
 *     expect(await app.inPage(tarquen => tarquen.copyText('hello'))).toBe(true)
 *     expect(app.telemetry('boot_complete')).toHaveLength(1)
 *
 * When the test has finished, the application is quit. A process that stays behind fails the test.
 */
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterAll, onTestFailed, onTestFinished } from 'vitest'
import type { Bridge } from '../../bridge/page'
import { hasTitle, loadedPage, showsApplication } from './connect'
import { clickMouse, openDisplay, pressKey, shownWindows, turnWheel } from './display'
import { type Launch, type LaunchOptions, launch, processesOf } from './launch'
import { newFolder, temporaryFolder } from './temporaryFolder'
import { takeUsedProfile } from './usedProfile'

export interface Application extends Launch {
  /** The page of the first window. */
  readonly page: Page
  /** The pages of all windows, in the order of their opening. */
  pages(): Page[]
  /** Waits for a window of another kind, such as a question, and gives its page. */
  otherWindow(title: string): Promise<Page>
  /** Runs a function in the first window's page and gives it the bridge. Other things must come as `value`. */
  inPage<Result, Value>(
    work: (tarquen: Bridge, value: Value) => Result | Promise<Result>,
    value?: Value,
  ): Promise<Result>
  /** The titles of the windows on the screen. */
  windows(): string[]
  /** Presses a key of the computer's own keyboard, such as "ctrl+w". */
  pressKey(key: string): void
  /** Clicks with the computer's mouse, in the focused window. */
  clickMouse(x: number, y: number): void
  /** Turns the mouse's wheel while a key is held. */
  turnWheel(key: string): void
  /** The lines of the telemetry log, all or those of one kind. */
  telemetry(kind?: string): TelemetryLine[]
  /** Ends it the way the system does. */
  quit(): Promise<number | string>
}

export interface TelemetryLine {
  ts: number
  kind: string
  [field: string]: unknown
}

/** Starts the application and waits until its first window has loaded. Shared ones are ended. */
export async function startApplication({
  home = temporaryFolder(),
  env,
  ...options
}: Partial<LaunchOptions> = {}): Promise<Application> {
  await Promise.all([...shared.values()].filter(app => !hasEnded(app)).map(app => end(app)))
  // With a used profile the browser brings its first window, except on a Mac, and opens none after the last has gone.
  if (!env?.TARQUEN_FAKE_MACHINE) takeUsedProfile(home)
  return driven(launchForTest({ ...options, home, env: { TARQUEN_BENCH: '1', ...env } }))
}

/**
 * One application for all tests of the file, with its page newly loaded. A start is the costliest part of a test: this
 * is for tests that leave nothing behind that others would meet. It starts again if a test has ended it, or started its
 * own application: such tests come first in their file.
 */
export async function sharedApplication({
  home = sharedHome('usual'),
  env,
}: Partial<LaunchOptions> = {}): Promise<Application> {
  let app = shared.get(home)
  if (app && isAtWork(app)) await app.page.reload()
  else {
    if (app && !hasEnded(app)) await end(app)
    takeUsedProfile(home)
    app = await driven(launchOnScreen({ home, env: { TARQUEN_BENCH: '1', ...env } }))
    shared.set(home, app)
  }
  const { printed } = app
  onTestFailed(() => console.log(`${printed.out}${printed.err}${telemetryText(home).slice(-5000)}`))
  return app
}

/** A home for shared applications, deleted after the file. The same name answers the same home. */
export function sharedHome(name = `${sharedHomes.size}`): string {
  const home = sharedHomes.get(name) ?? newFolder()
  sharedHomes.set(name, home)
  return home
}

async function driven(launched: Launch): Promise<Application> {
  const page = await loadedPage(launched)
  const context = page.context()
  return {
    ...launched,
    page,
    pages: () => context.pages().filter(showsApplication),
    async otherWindow(title) {
      for (;;) {
        for (const other of context.pages()) if (await hasTitle(other, title)) return other
        await pause(50)
      }
    },
    inPage: (work, value) => page.evaluate(`(${work})(window.tarquen, ${JSON.stringify(value)})`),
    windows: () => shownWindows(screen),
    pressKey: key => pressKey(screen, key),
    clickMouse: (x, y) => clickMouse(screen, x, y),
    turnWheel: key => turnWheel(screen, key),
    telemetry: kind => readTelemetry(launched.home).filter(line => !kind || line.kind === kind),
    quit() {
      launched.process.kill('SIGTERM')
      return launched.exited
    },
  }
}

/** Starts the application without waiting for a window. */
export function launchForTest(options: Partial<LaunchOptions> = {}): Launch {
  const launched = launchOnScreen({ ...options, home: options.home ?? temporaryFolder() })
  let log = ''
  onTestFailed(() => console.log(`${launched.printed.out}${launched.printed.err}${log}`))
  running.add(launched)
  onTestFinished(() => {
    // Only here stands why an engine gave no answer, and the home goes with the test.
    log = telemetryText(launched.home).slice(-5000)
    return end(launched)
  })
  return launched
}

const launchOnScreen = (options: LaunchOptions): Launch =>
  launch({ ...options, env: { ...screen.env, TARQUEN_START_VIEW: 'chat', ...options.env } })

const running = new Set<Launch>()
const shared = new Map<string, Application>()
const sharedHomes = new Map<string, string>()
/** Each test file has a screen of its own, with its own focus and clipboard. */
const screen = await openDisplay()
afterAll(() => screen.close())
// Hooks run in reverse order.
afterAll(async () => {
  for (const home of sharedHomes.values()) {
    const app = shared.get(home)
    // A hook is never retried.
    await (app && !hasEnded(app) ? end(app, 30_000) : nothingStaysBehind(home))
    rmSync(home, { recursive: true, force: true })
  }
})

const hasEnded = ({ process: { exitCode, signalCode } }: Launch) => (exitCode ?? signalCode) !== null

const isAtWork = (app: Application) => !hasEnded(app) && !app.page.isClosed() && showsApplication(app.page)

async function end(launched: Launch, patienceMs = 10_000) {
  launched.process.kill('SIGTERM')
  const inTime = await Promise.race([launched.exited.then(() => true), pause(patienceMs, false)])
  running.delete(launched)
  if (![...running].some(({ home }) => home === launched.home)) await nothingStaysBehind(launched.home)
  if (!inTime) throw new Error('The application did not end in time after being told to.')
}

async function nothingStaysBehind(home: string) {
  // A teammate's run has 20 seconds for its last words.
  for (let tries = 0; tries < 220 && processesOf(home).length > 0; tries++) await pause(100)
  const left = processesOf(home)
  for (const { pid } of left) process.kill(pid, 'SIGKILL')
  if (left.length > 0)
    throw new Error(`Left behind by the application:\n${left.map(({ command }) => command).join('\n')}`)
}

export const readTelemetry = (home: string): TelemetryLine[] =>
  telemetryText(home)
    .split('\n')
    .filter(Boolean)
    .map(line => JSON.parse(line))

function telemetryText(home: string): string {
  const file = join(home, '.tarquen/telemetry.jsonl')
  return existsSync(file) ? readFileSync(file, 'utf8') : ''
}
