import type { Measure, Screen } from './measurement'
import { type Running, startApplication, startBareBrowser, withHome } from './running'

const rounds = 7

/** From the launch to the moment when the window first shows its page. Nobody's first start: caches are there. */
export const firstPaint: Measure = screen =>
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
          bareBrowser: bareBrowser.slice(1),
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
  const painted = await page.waitForFunction<number>(`
    performance.getEntriesByType('paint').map(({ startTime }) => performance.timeOrigin + startTime)[0]`)
  const moment = await painted.jsonValue()
  await stop()
  return moment - launched
}
