import { HOST_ORIGIN } from '../../../shell/browser/hostApp'
import type { Measure } from '../measurement'
import { type MeasuredPage, measuredPage } from '../page'
import { type Running, startApplication, startBareBrowser, withHome } from '../running'

const rounds = 7

/** From the launch to the moment when the window shows its ground, and its page. Nobody's first start: caches are there. */
export const measure: Measure = screen =>
  withHome(ownHome =>
    withHome(async bareHome => {
      const ground: number[] = []
      const runs: number[] = []
      const bareBrowser: number[] = []
      for (let round = 0; round <= rounds; round++) {
        const own = await launched(() => startApplication(ownHome, screen))
        runs.push(await own.timeToPaint(own.page))
        ground.push(await own.timeToPaint(await measuredPage(ownHome, HOST_ORIGIN)))
        await own.stop()
        const bare = await launched(() => startBareBrowser(bareHome, screen))
        bareBrowser.push(await bare.timeToPaint(bare.page))
        await bare.stop()
      }
      const beside = { unit: 'ms', bare: { name: 'the bare browser', runs: bareBrowser.slice(1) } } as const
      return [
        { name: 'Launch to the window’s ground', runs: ground.slice(1), aim: 1.1, ...beside },
        { name: 'Launch to first paint', runs: runs.slice(1), aim: 1.45, ...beside },
      ]
    }),
  )

async function launched(start: () => Promise<Running>) {
  const begun = Date.now()
  const paint = (page: MeasuredPage) =>
    page.evaluate<number>(`new Promise(resolve =>
      new PerformanceObserver(list => resolve(performance.timeOrigin + list.getEntries()[0].startTime))
        .observe({ type: 'paint', buffered: true }))`)
  return {
    ...(await start()),
    // Now and then a browser loads its first page twice.
    timeToPaint: async (page: MeasuredPage) => (await paint(page).catch(() => paint(page))) - begun,
  }
}
