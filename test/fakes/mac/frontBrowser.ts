/**
 * The person's own browser as `osascript` reaches it. It runs a script as the real one does, knows each browser's own
 * words only, and runs page scripts in a real page.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import { createRequire } from 'node:module'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { runInNewContext } from 'node:vm'
import type * as Playwright from 'playwright-core'
import { findBrowser } from '../../../shell/browser/findBrowser'
import { compileError, scriptOf } from './compile.js'

const FRONT_PID = 4711

export type FrontBrowser = ReturnType<typeof frontBrowser>

/** What the address bar suggests is shown by a page that never rests, and costs a third of such a browser. */
const NO_SUGGESTIONS = '--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup'

export function launchPageBrowser({
  args = [],
  ...options
}: Playwright.LaunchOptions = {}): Promise<Playwright.Browser> {
  // Large, and the demo seldom needs it.
  const { chromium }: typeof Playwright = createRequire(import.meta.url)('playwright-core')
  return chromium.launch({ executablePath: findBrowser()!, args: [NO_SUGGESTIONS, ...args], ...options })
}

export function frontBrowser(page: Playwright.Page, app = 'Google Chrome') {
  const state = {
    /** The application in front. */
    app,
    hasWindow: true,
    /** What the tab list shows. `activeTab` counts from 1. */
    tabs: [] as { title: string; url: string }[],
    activeTab: 1,
    /** The addresses opened in new tabs. */
    opened: [] as string[],
    /** The text of every AppleScript so far. */
    scripts: [] as string[],
  }

  /** What JavaScript for Automation finds under the process. A page's own script answers late, so it has to be the result. */
  function browserFor(pid: number, title: string) {
    if (pid !== FRONT_PID) throw new Error('Application can’t be found.')
    const url = () => page.url()
    const tabs = {
      length: state.tabs.length,
      url: () => state.tabs.map(tab => tab.url),
      push: (tab: { url: string }) => state.opened.push(tab.url),
    }
    const titles = () => state.tabs.map(tab => tab.title)
    const own = { Tab: (properties: object) => properties }
    if (state.app.toLowerCase() === 'safari') {
      const currentTab = { name: () => title, url, index: () => state.activeTab }
      return {
        ...own,
        windows: state.hasWindow ? [{ currentTab, tabs: { ...tabs, name: titles } }] : [],
        doJavaScript: (code: string) => page.evaluate(code).catch(() => null),
      }
    }
    const execute = ({ javascript }: { javascript: string }) => runApart(page, javascript)
    const front = {
      activeTab: { title: () => title, url, execute },
      activeTabIndex: () => state.activeTab,
      tabs: { ...tabs, title: titles },
    }
    return { ...own, windows: state.hasWindow ? [front] : [] }
  }

  async function run(script: string, values: string[]): Promise<unknown> {
    if (script.startsWith('tell application "System Events"')) return `${FRONT_PID}\n${state.app}`
    const title = await page.title()
    const globals = { Application: (pid: number) => browserFor(pid, title), values }
    return runInNewContext(`${script}\nrun(values)`, globals)
  }

  return Object.assign(state, {
    osascript(args: string[]): Promise<{ stdout: string; stderr: string; status: number }> {
      const { source, values } = scriptOf(args)
      state.scripts.push(source)
      const stderr = compileError(args)
      if (stderr) return Promise.resolve({ stdout: '', stderr, status: 1 })
      return run(source, values).then(
        stdout => ({ stdout: `${stdout}\n`, stderr: '', status: 0 }),
        (error: Error) => ({ stdout: '', stderr: `execution error: ${error.message} (-2700)\n`, status: 1 }),
      )
    },
  })
}

/** Lets the stand-in Mac's `osascript`, which is another process, reach the browser: `url` is an answer's `relay`. */
export async function relayTo(osascript: FrontBrowser['osascript']) {
  const server = createServer(async (request, response) =>
    response.end(JSON.stringify(await osascript((await json(request)) as string[]))),
  )
  await once(server.listen(0, '127.0.0.1').unref(), 'listening')
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () => void server.close(),
  }
}

const sessions = new WeakMap<Playwright.Page, Promise<Playwright.CDPSession>>()

/** The Chrome family gives such code the page's document, but nothing that the page's own scripts have put on it. */
async function runApart(page: Playwright.Page, expression: string): Promise<unknown> {
  if (!sessions.has(page)) sessions.set(page, page.context().newCDPSession(page))
  const session = await sessions.get(page)!
  const { frameTree } = await session.send('Page.getFrameTree')
  // The name finds the same world until the document goes.
  const world = await session.send('Page.createIsolatedWorld', {
    frameId: frameTree.frame.id,
    worldName: 'osascript',
  })
  const run = await session.send('Runtime.evaluate', { expression, contextId: world.executionContextId })
  return run.result.value
}
