import { HOST_ORIGIN } from '../../../shell/browser/hostApp'
import type { Measure } from '../measurement'
import { type MeasuredPage, measuredPage } from '../page'
import { type Running, startApplication, startBareBrowser, withHome } from '../running'

const rounds = 7

/**
 * Measures the time from the launch until the window shows its background, its page, and the page's first words. It
 * isn't a first start: caches exist.
 */
export const measure: Measure = screen =>
  withHome(ownHome =>
    withHome(async bareHome => {
      const ground: number[] = []
      const page: number[] = []
      const content: number[] = []
      const bareBrowser: number[] = []
      for (let round = 0; round <= rounds; round++) {
        const own = await launched(() => startApplication(ownHome, screen))
        page.push(await own.timeToPaint(own.page))
        content.push(await own.timeToPaint(own.page, 'first-contentful-paint'))
        ground.push(await own.timeToPaint(await measuredPage(ownHome, HOST_ORIGIN)))
        await own.stop()
        const bare = await launched(() => startBareBrowser(bareHome, screen))
        bareBrowser.push(await bare.timeToPaint(bare.page))
        await bare.stop()
      }
      const beside = { unit: 'ms', bare: { name: 'the bare browser', runs: bareBrowser.slice(1) } } as const
      return [
        { name: 'Launch to the window’s ground', runs: ground.slice(1), aim: 1.25, ...beside },
        { name: 'Launch to first paint', runs: page.slice(1), aim: 1.5, ...beside },
        { name: 'Launch to first contentful paint', runs: content.slice(1), aim: 1.65, ...beside },
      ]
    }),
  )

async function launched(start: () => Promise<Running>) {
  const begun = Date.now()
  const paint = (page: MeasuredPage, name: string) =>
    page.evaluate<number>(`new Promise(resolve =>
      new PerformanceObserver(list => {
        const [entry] = list.getEntriesByName('${name}')
        if (entry) resolve(performance.timeOrigin + entry.startTime)
      }).observe({ type: 'paint', buffered: true }))`)
  return {
    ...(await start()),
    // The browser sometimes loads its first page twice.
    timeToPaint: async (page: MeasuredPage, name = 'first-paint') =>
      (await paint(page, name).catch(() => paint(page, name))) - begun,
  }
}
