/**
 * The person's own browser as `osascript` reaches it. It reads a script's lines as the real one does, knows each browser's
 * own phrases only, and runs page scripts in a real page.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import { createRequire } from 'node:module'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import type * as Playwright from 'playwright-core'
import { findBrowser } from '../../../shell/browser/findBrowser'

/** Ends at the first quote that isn't escaped, and holds no escape that AppleScript lacks. */
const STRING = String.raw`("(?:[^"\\]|\\["\\nrt])*")`

const PHRASES = {
  safari: {
    status: /^return \(name of front document\) & linefeed & \(URL of front document\)$/m,
    script: new RegExp(`^return do JavaScript ${STRING} in current tab of front window$`, 'm'),
    newTab: new RegExp(
      `^set current tab to \\(make new tab at end of tabs with properties {URL:${STRING}}\\)$`,
      'm',
    ),
    tabs: /index of current tab of front window$.*\(name of tabRef\)/ms,
  },
  chrome: {
    status: /^return \(title of active tab of front window\) & linefeed & \(URL of active tab/m,
    script: new RegExp(`^return execute active tab of front window javascript ${STRING}$`, 'm'),
    newTab: new RegExp(`^make new tab at end of tabs of front window with properties {URL:${STRING}}$`, 'm'),
    tabs: /active tab index of front window$.*\(title of tabRef\)/ms,
  },
}

export type FrontBrowser = ReturnType<typeof frontBrowser>

export function launchPageBrowser(options?: Playwright.LaunchOptions): Promise<Playwright.Browser> {
  // Large, and the demo seldom needs it.
  const { chromium }: typeof Playwright = createRequire(import.meta.url)('playwright-core')
  return chromium.launch({ executablePath: findBrowser()!, ...options })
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

  async function run(script: string): Promise<string> {
    if (script.startsWith('tell application "System Events"')) return state.app
    const [, told] = new RegExp(`^tell application ${STRING}`).exec(script) ?? []
    if (unquoted(told).toLowerCase() !== state.app.toLowerCase())
      throw new Error(`Can’t get application ${told}.`)
    if (!state.hasWindow) throw new Error(unquoted(new RegExp(`then error ${STRING}`).exec(script)?.[1]))

    const phrases = state.app.toLowerCase() === 'safari' ? PHRASES.safari : PHRASES.chrome
    const [code, address] = [phrases.script.exec(script)?.[1], phrases.newTab.exec(script)?.[1]]
    if (code) {
      const result =
        phrases === PHRASES.safari ? page.evaluate(unquoted(code)) : runApart(page, unquoted(code))
      return result.then(
        value => String(value ?? 'missing value'),
        () => 'missing value',
      )
    }
    if (address) return `tab id ${state.opened.push(unquoted(address))}`
    if (phrases.status.test(script)) return `${await page.title()}\n${page.url()}`
    if (!phrases.tabs.test(script)) throw new Error('Expected end of line but found identifier.')
    const records = state.tabs.map(
      ({ title, url }, at) => `${at + 1 === state.activeTab ? '*' : ' '}${title}\n${url}`,
    )
    return `${records.length}\n${state.activeTab}\n${records.join('\n--TAB--\n')}`
  }

  return Object.assign(state, {
    osascript(args: readonly string[]): Promise<{ stdout: string; stderr: string; status: number }> {
      const script = args.filter((_, at) => args[at - 1] === '-e').join('\n')
      state.scripts.push(script)
      return run(script).then(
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
  // By its name it is the same one for as long as the document stays.
  const world = await session.send('Page.createIsolatedWorld', {
    frameId: frameTree.frame.id,
    worldName: 'osascript',
  })
  const run = await session.send('Runtime.evaluate', { expression, contextId: world.executionContextId })
  return run.result.value
}

const ESCAPES: Record<string, string> = { n: '\n', r: '\r', t: '\t' }

const unquoted = (literal = '""') =>
  literal.slice(1, -1).replace(/\\(.)/g, (_, mark) => ESCAPES[mark] ?? mark)
