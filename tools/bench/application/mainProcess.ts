import { readFileSync } from 'node:fs'
import { setTimeout as pause } from 'node:timers/promises'
import { MAIN_LOOP_LAG_WINDOW_MS } from '../../../src/lib/telemetry/stalls/lagMonitor'
import type { Measure } from '../measurement'
import { processorMs } from '../processor'
import { startApplication, withHome } from '../running'

const rounds = 3
/** After this long, the work that waits for the first paint is over. */
const settleMs = 15_000
/** Each round includes one turn of the stall sensors, which run because the window is visible. */
const idleMs = MAIN_LOOP_LAG_WINDOW_MS

/** Measures what the main process uses while nobody does anything. Only Linux tells it. */
export const measure: Measure = screen =>
  withHome(async home => {
    if (process.platform !== 'linux') return []
    const { pid, stop } = await startApplication(home, screen)
    await pause(settleMs)
    const memory: number[] = []
    const processor: number[] = []
    for (let round = 0; round < rounds; round++) {
      const before = processorMs(pid)
      await pause(idleMs)
      processor.push(((processorMs(pid) - before) / idleMs) * 100)
      memory.push(residentMegabytes(pid))
    }
    await stop()
    return [
      { name: 'Memory of the main process', unit: 'MB', runs: memory, aim: 120 },
      { name: 'Its share of a processor when idle, sensors on', unit: '%', runs: processor, aim: 0.5 },
    ]
  })

function residentMegabytes(pid: number): number {
  const [, kilobytes] = /VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))!
  return Number(kilobytes) / 1024
}
