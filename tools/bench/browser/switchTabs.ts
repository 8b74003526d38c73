import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { startFakeSite } from '../../../test/fakes/site'
import type { Measure } from '../measurement'
import { startApplication, withHome } from '../running'

/**
 * Measures the time from a click on one of twelve loaded tabs to the frame in which the strip shows what the main
 * process has done.
 */
export const measure: Measure = screen =>
  withHome(async home => {
    mkdirSync(join(home, '.tarquen'))
    writeFileSync(
      join(home, '.tarquen/projects.json'),
      JSON.stringify([{ id: 'p', name: 'Home', path: home }]),
    )
    const site = await startFakeSite()
    const { page, stop } = await startApplication(home, screen)
    try {
      const runs = await page.evaluate<number[]>(`(${switchTabs})(${JSON.stringify(site.url)})`)
      return [{ name: 'Switching browser tabs', unit: 'ms', runs, aim: 50 }]
    } finally {
      await stop()
      site.close()
    }
  })

// The code below runs in the page, and can't use anything else in this file.
declare const tarquen: import('../../../bridge/page').Bridge
// biome-ignore lint/suspicious/noExplicitAny: tools are compiled without the types of a page
declare const window: any

async function switchTabs(site: string) {
  const all = (selector: string) => [...window.document.querySelectorAll(selector)]
  async function frameWith(holds: () => unknown): Promise<void> {
    do await new Promise(window.requestAnimationFrame)
    while (!holds())
  }
  await frameWith(() => all('button[aria-label="Browser"]')[0])
  all('button[aria-label="Browser"]')[0].click()
  for (let count = 0; count < 12; count++) await tarquen.browserOpenTab(`${site}/kale`)
  const tabs = () => all('.browser-tabs button[title="Kale"]')
  await frameWith(() => tabs().length === 12 && all('.browser-pulse').length === 0)

  const runs: number[] = []
  for (const tab of [...tabs(), ...tabs()]) {
    const start = performance.now()
    tab.click()
    await frameWith(() => tab.ariaPressed === 'true')
    runs.push(performance.now() - start)
  }
  return runs
}
