/** Connects to a browser that was started with a debugging port, as `TARQUEN_BENCH=1` does. */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { type BrowserContext, chromium, type Page } from 'playwright-core'

/** Something that runs a browser whose profile lies in its home folder. */
interface Running {
  home: string
  exited: Promise<number | string>
}

export async function connectToBrowser({ home, exited }: Running): Promise<BrowserContext> {
  let end: number | string | undefined
  exited.then(code => {
    end = code
  })
  for (;;) {
    const address = debuggingAddress(home)
    // The browser's own settings stay: downloads, colours and the like.
    const options = { noDefaults: true, isLocal: true }
    // The address may be that of an earlier run, until the new browser writes its own.
    const browser = address && (await chromium.connectOverCDP(address, options).catch(() => undefined))
    if (browser) return browser.contexts()[0]!
    if (end !== undefined) throw new Error(`It ended (${end}) before its first window.`)
    await pause(20)
  }
}

/** The first page at a file of this name, once it has loaded. */
export async function loadedPage(context: BrowserContext, file: string): Promise<Page> {
  for (;;) {
    const page = context.pages().find(candidate => showsFile(candidate, file))
    if (page) {
      await page.waitForLoadState()
      return page
    }
    await pause(20)
  }
}

export function showsFile(page: Page, file: string): boolean {
  return page.url().split(/[?#]/)[0]!.endsWith(`/${file}`)
}

/** Found as soon as the browser has written it into its profile folder, somewhere below this one. */
export function debuggingAddress(folder: string): string | undefined {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name)
    if (entry.name === 'DevToolsActivePort') {
      const [port, target] = readFileSync(path, 'utf8').split('\n')
      if (target) return `ws://127.0.0.1:${port}${target}`
    }
    const found = entry.isDirectory() && debuggingAddress(path)
    if (found) return found
  }
}
