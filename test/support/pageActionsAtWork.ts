/** Spoken actions on a real page, from their gate to the stand-in `osascript`. One browser serves a whole test file. */
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll } from 'vitest'
import { runPageAction } from '../../src/lib/voice/browser/runPageAction'
import { frontBrowser, launchPageBrowser } from '../fakes/mac/frontBrowser'
import { voiceActionsAtWork } from './voiceActionsAtWork'

interface Options {
  url?: string
  app?: string
  platform?: NodeJS.Platform
}

/** Call it at the top of the file. What it answers shows a page in the front tab, whose window is 800 by 600. */
export function pageActionsAtWork() {
  let chromium: Browser
  let page: Page
  let body = ''

  beforeAll(async () => {
    chromium = await launchPageBrowser()
    page = await chromium.newPage({ viewport: { width: 800, height: 600 } })
    // Every address is answered here: nothing leaves the machine.
    await page.route('**', route => route.fulfill({ contentType: 'text/html; charset=utf-8', body }))
  }, 60_000)
  afterAll(() => chromium?.close(), 60_000)

  return async function open(
    html: string,
    { url = 'https://shop.example/start', app, platform }: Options = {},
  ) {
    body = `<!doctype html>${html}`
    await page.goto(url)
    const browser = frontBrowser(page, app)
    const voice = voiceActionsAtWork({
      platform,
      async programs(_program, args) {
        const ended = await browser.osascript(args)
        return { ...ended, ok: ended.status === 0, error: '', timedOut: false, durationMs: 0 }
      },
    })
    voice.runPageAction.mockImplementation(runPageAction)
    return { act: voice.act, clipboard: voice.clipboard, page, browser }
  }
}
