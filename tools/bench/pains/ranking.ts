import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as pause } from 'node:timers/promises'
import { appendJsonLines } from '../../../src/lib/base/files/jsonLinesFile'
import { createPainFinder } from '../../../src/lib/pains/finder/painFinder'
import type { Measure } from '../measurement'
import { withHome } from '../running'

const rounds = 7
const LOG_BYTES = 8 * 2 ** 20
const KINDS = [
  'turn_start',
  'turn_end',
  'turn_receipt',
  'inbox_snapshot',
  'acp_phase',
  'main_loop_lag',
  'desktop_view_shown',
]

/** Measures the daily report, which runs in the main process a minute and a half after the person has begun to work. */
export const measure: Measure = () =>
  withHome(async dataFolder => {
    await fill(join(dataFolder, 'telemetry.jsonl'), (ts, n) => ({
      ts,
      kind: KINDS[n % KINDS.length],
      requestId: `request-${Math.floor(n / KINDS.length)}`,
      maxLagMs: n % 3000,
      ok: n % 10 > 0,
      ...(n % 10 === 0 && { error: `GET https://api.nuvro.example/mail/${n} timed out` }),
    }))
    await fill(join(dataFolder, 'ambient/progress.jsonl'), (ts, n) => ({
      at: new Date(ts).toISOString(),
      status: 'scored',
      scoreKind: 'noise',
      noise: { noiseShare: 0.2, kept: n },
    }))

    const finder = createPainFinder({ dataFolder, personName: 'Ann' })
    const stalls: number[] = []
    for (let round = 0; round < rounds; round++) {
      const delay = monitorEventLoopDelay({ resolution: 1 })
      delay.enable()
      if ((await finder.run()).pains.length < 5) throw new Error('The pains were not found.')
      // The monitor records the last stretch only at its next turn.
      await pause(2)
      delay.disable()
      stalls.push(delay.max / 1e6)
    }
    return [
      { name: 'Longest stall while pains are ranked in two full logs', unit: 'ms', runs: stalls, aim: 50 },
    ]
  })

async function fill(file: string, rowAt: (ts: number, n: number) => object) {
  const length = Math.ceil(LOG_BYTES / JSON.stringify(rowAt(Date.now(), 1)).length)
  const rows = Array.from({ length }, (_, n) => rowAt(Date.now() - (length - n) * 5000, n))
  await appendJsonLines(file, rows)
}
