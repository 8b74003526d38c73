import type { Measure, Screen } from '../measurement'
import { startApplication, withHome } from '../running'

/** Measures how long a page waits for an answer of the main process. */
export const measure: Measure = async screen => [
  {
    name: 'One request and its answer',
    unit: 'ms',
    // An empty text is answered at once: what remains is the transfer in both directions, with every check.
    runs: await timesOf("tarquen.copyText('')", { repeat: 200, screen }),
    aim: 0.3,
  },
  {
    name: 'A megabyte there and back',
    unit: 'ms',
    runs: await timesOf("echo('x'.repeat(2 ** 20))", { repeat: 5, screen, script: 'bench/echo.js' }),
    aim: 40,
  },
]

/** A page's clock has coarse steps, so each run measures several calls. */
function timesOf(
  call: string,
  { repeat, screen, script }: { repeat: number; screen: Screen; script?: string },
) {
  return withHome(async home => {
    const { page, stop } = await startApplication(home, screen, { script })
    const runs = await page.evaluate<number[]>(`(async () => {
      const runs = []
      // The first run isn't counted: both sides still compile their code.
      for (let run = 0; run < 16; run++) {
        const start = performance.now()
        for (let i = 0; i < ${repeat}; i++) await ${call}
        runs.push((performance.now() - start) / ${repeat})
      }
      return runs.slice(1)
    })()`)
    await stop()
    return runs
  })
}
