import type { Machine } from '../../../src/lib/base/machine'
import { sum } from '../../../src/lib/base/statistics'
import type { PageActionKind } from '../../../src/lib/voice/actions/browser/pageKinds'
import type { Desktop } from '../../../src/lib/voice/actions/desktop'
import { createMac } from '../../../src/lib/voice/actions/mac/runner'
import { runPageAction } from '../../../src/lib/voice/browser/runPageAction'
import { frontBrowser, launchPageBrowser } from '../../../test/fakes/mac/frontBrowser'
import type { Measure } from '../measurement'

/** Returns ten elements. */
const card = (
  _: unknown,
  number: number,
) => `<section><h2>Item ${number}</h2><p role="status">About <b>${number}</b></p>
  <a href="/${number}">More ${number}</a><button type="button">Open ${number}</button>
  <label>Note ${number} <input required></label><ul><li>Point</ul></section>`

/** The actions that look at every element of a kind. No name matches exactly, which would end a search early. */
const KINDS: PageActionKind[] = [
  'browser_viewport_context',
  'browser_viewport_text_summary',
  'copy_browser_text_excerpt',
  'browser_page_messages_summary',
  'browser_landmarks_summary',
  'browser_headings_summary',
  'browser_form_errors_summary',
  'focus_browser_control',
  'focus_browser_form_field',
  'focus_browser_named_heading',
  'focus_browser_named_page_control',
  'copy_browser_named_link_url',
  'browser_named_field_status',
]

export const measure: Measure = async () => {
  const chromium = await launchPageBrowser()
  try {
    const page = await chromium.newPage()
    await page.setContent(`<base href="https://shop.example/">${Array.from({ length: 1000 }, card).join('')}`)
    const browser = frontBrowser(page)
    let lastRunMs = 0
    // An action runs the page script last, so the last run is the one to measure.
    const machine = { platform: 'darwin', program: (name: string) => name } as unknown as Machine
    const mac = createMac(machine, async (_program, args) => {
      const start = performance.now()
      const ended = await browser.osascript(args)
      lastRunMs = performance.now() - start
      return { ...ended, ok: ended.status === 0, error: '', timedOut: false, durationMs: lastRunMs }
    })
    const desktop = {
      mac,
      clipboard: { async writeText() {} },
    } as unknown as Desktop

    let slowest = [0]
    for (const kind of KINDS) {
      const runs = []
      while (runs.length < 5) {
        await runPageAction(kind, { query: '999', target: 'next_invalid' }, desktop)
        runs.push(lastRunMs)
      }
      if (sum(runs) > sum(slowest)) slowest = runs
    }
    return [{ name: 'The slowest page script, among 10,000 elements', unit: 'ms', runs: slowest, aim: 100 }]
  } finally {
    await chromium.close()
  }
}
