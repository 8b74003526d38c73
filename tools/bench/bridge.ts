import type { Measure } from './measurement'
import { startApplication, withHome } from './running'

/** What a page waits for an answer of the main process. */
export const bridge: Measure = screen =>
  withHome(async home => {
    const { page, stop } = await startApplication(home, screen)
    // An empty text is answered at once: what remains is the way there and back.
    const runs = await page.evaluate<number[]>(`(async () => {
      const runs = []
      for (let round = 0; round < 20; round++) {
        const start = performance.now()
        for (let i = 0; i < 100; i++) await tarquen.copyText('')
        runs.push((performance.now() - start) / 100)
      }
      return runs
    })()`)
    await stop()
    return [{ name: 'One request and its answer', unit: 'ms', runs, aim: 0.3 }]
  })
