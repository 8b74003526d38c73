/** Connects to a browser that was started with a debugging port, as `TARQUEN_BENCH=1` does. */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { type BrowserContext, chromium, type Page } from 'playwright-core'
import { APPLICATION_ORIGIN } from '../../shell/addresses'
import { HOST_ORIGIN } from '../../shell/browser/hostApp'
import { openRelay } from './relay'

const APPLICATION_PAGE = `${APPLICATION_ORIGIN}/index.html`

/** Runs a browser with its profile in the home folder. */
interface Running {
  home: string
  exited: Promise<number | string>
  printed?: { err: string }
}

export async function connectToBrowser({ home, exited, printed }: Running): Promise<BrowserContext> {
  let end: number | string | undefined
  exited.then(code => {
    end = code
  })
  for (;;) {
    const address = debuggingAddress(home)
    // Keeps the browser's own settings, such as downloads and colours.
    const options = { noDefaults: true, isLocal: true }
    // The address may be that of an earlier run, until the new browser writes its own.
    const relay = address && (await openRelay(address).catch(() => undefined))
    const browser = relay && (await chromium.connectOverCDP(relay, options).catch(() => undefined))
    if (browser) return browser.contexts()[0]!
    if (end !== undefined) throw new Error(`It ended (${end}) before its first window. ${printed?.err ?? ''}`)
    await pause(20)
  }
}

/** How long a connection may take to show the page. A connection made during a navigation never learns the address. */
const LEARNING_MS = 15_000

/** The application's page in the first window, once it has loaded. */
export async function loadedPage(running: Running): Promise<Page> {
  for (;;) {
    const context = await connectToBrowser(running)
    const deadline = Date.now() + LEARNING_MS
    // After a kill, this may still be the old browser.
    while (context.browser()?.isConnected() && Date.now() < deadline) {
      const page = context.pages().find(showsApplication)
      if (page) {
        await page.waitForLoadState()
        return page
      }
      await pause(20)
    }
  }
}

export const showsApplication = (page: Page): boolean => page.url().split(/[?#]/)[0] === APPLICATION_PAGE

export const isHost = (page: Page): boolean => page.url().startsWith(HOST_ORIGIN)

/** The top document of the first window, where its menus are drawn. */
export const hostOf = (page: Page): Page => page.context().pages().find(isHost)!

/** A host has its window's title, too, but counts only if it shows a question itself. */
export async function hasTitle(page: Page, title: string): Promise<boolean> {
  // A page may close while it is asked.
  const found = async () =>
    (await page.title()) === title && (!isHost(page) || (await page.$('form')) !== null)
  return found().catch(() => false)
}

/** Undefined until the browser has written it into its profile folder, somewhere below `folder`. */
export function debuggingAddress(folder: string): string | undefined {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name)
    if (entry.name === 'DevToolsActivePort') {
      const [port, target] = readFileSync(path, 'utf8').split('\n')
      if (target) return `ws://127.0.0.1:${port}${target}`
    }
    const found = entry.isDirectory() && entry.name !== 'Partitions' && debuggingAddress(path)
    if (found) return found
  }
}
