import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Measure } from '../measurement'
import { startApplication, withHome } from '../running'

/** Each app is opened for the first time in its window, so nothing of it is in memory yet. */
const APPS = ['aeo', 'security', 'reports', 'launchpad', 'crm']

export const measure: Measure = screen =>
  withHome(async home => {
    const project = { id: 'garden', kind: 'local', name: 'Garden', path: join(home, 'garden'), addedAt: 1 }
    for (const folder of ['garden', '.tarquen']) mkdirSync(join(home, folder))
    writeFileSync(join(home, '.tarquen/projects.json'), JSON.stringify([project]))
    const { page, stop } = await startApplication(home, screen)
    try {
      const runs = await page.evaluate<number[]>(`(${openEach})(${JSON.stringify(APPS)})`)
      return [{ name: 'Opening an app', unit: 'ms', runs, aim: 150 }]
    } finally {
      await stop()
    }
  })

// The code below runs in the page, and can't use anything else in this file.
// biome-ignore lint/suspicious/noExplicitAny: tools are compiled without the types of a page
declare const document: any
declare const requestAnimationFrame: (then: () => void) => void

async function openEach(slugs: string[]) {
  const frame = () => new Promise<void>(resolve => requestAnimationFrame(resolve))
  async function shown(selector: string) {
    while (!document.querySelector(selector)) await frame()
    return document.querySelector(selector)
  }
  await shown('[aria-label="Message"]')
  document.querySelector('[data-apps-launcher]').click()
  const runs: number[] = []
  for (const slug of slugs) {
    const card = await shown(`[data-app-card="${slug}"]`)
    const start = performance.now()
    card.click()
    await shown('[data-app-screen]')
    await frame()
    runs.push(performance.now() - start)
    document.querySelector('[data-open-app] button').click()
  }
  return runs
}
