import type { Measure, Screen } from '../measurement'
import { type Running, startApplication, startBareBrowser, withHome } from '../running'

const rounds = 7

/** From the launch to the moment when the window first shows its page. Nobody's first start: caches are there. */
export const measure: Measure = screen =>
  withHome(ownHome =>
    withHome(async bareHome => {
      const runs: number[] = []
      const bareBrowser: number[] = []
      for (let round = 0; round <= rounds; round++) {
        runs.push(await timeToPaint(startApplication, ownHome, screen))
        bareBrowser.push(await timeToPaint(startBareBrowser, bareHome, screen))
      }
      return [
        {
          name: 'Launch to first paint',
          unit: 'ms',
          runs: runs.slice(1),
          bare: { name: 'the bare browser', runs: bareBrowser.slice(1) },
          aim: 1.25,
        },
      ]
    }),
  )

async function timeToPaint(
  start: (home: string, screen: Screen) => Promise<Running>,
  home: string,
  screen: Screen,
): Promise<number> {
  const launched = Date.now()
  const { page, stop } = await start(home, screen)
  const paint = () =>
    page.evaluate<number>(`new Promise(resolve =>
      new PerformanceObserver(list => resolve(performance.timeOrigin + list.getEntries()[0].startTime))
        .observe({ type: 'paint', buffered: true }))`)
  // Now and then a browser loads its first page twice.
  const painted = await paint().catch(paint)
  await stop()
  return painted - launched
}
