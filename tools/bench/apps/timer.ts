import { setTimeout as pause } from 'node:timers/promises'
import { sum } from '../../../src/lib/base/statistics'
import { processesOf } from '../../../test/support/launch'
import type { Measure } from '../measurement'
import { processorMs } from '../processor'
import { startApplication, withHome } from '../running'

/** After this long, the late areas and the code of all views have loaded. */
const settleMs = 30_000
/** This long, because the clock checks itself once in it. */
const idleMs = 30_000

/** Measures all processes of the application, including the browser's. Only Linux tells it. */
export const measure: Measure = screen =>
  withHome(async home => {
    if (process.platform !== 'linux') return []
    const { page, stop } = await startApplication(home, screen)
    await pause(settleMs)
    // Takes the focus away, as if the person used another program. A blinking caret is painted twice a second.
    await page.evaluate('document.activeElement.blur()')
    const without = await idleShare(home)
    await page.evaluate(`tarquen.clock({ op: 'start-timer', seconds: 3600 })`)
    const running = await idleShare(home)
    await stop()
    return [
      { name: 'The idle application, all its processes', unit: '%', runs: [without], aim: 1 },
      { name: 'The same while a timer runs', unit: '%', runs: [running], aim: 1 },
    ]
  })

async function idleShare(home: string): Promise<number> {
  const taken = () => new Map(processesOf(home).map(({ pid }) => [pid, processorMs(pid)]))
  const before = taken()
  await pause(idleMs)
  return (sum([...taken()].map(([pid, ms]) => ms - (before.get(pid) ?? 0))) / idleMs) * 100
}
