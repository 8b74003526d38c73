import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { isoFileStamp } from '../../../src/lib/base/text/timeTexts'
import { readTeamLoopPulse } from '../../../src/lib/teamHub/activity/loopPulse'
import type { Measure } from '../measurement'

/** Measures the pulse, for which the team's views ask every minute, in a project whose runs were never pruned. */
export const measure: Measure = async () => {
  const root = mkdtempSync(join(tmpdir(), 'bench-pulse-'))
  try {
    mkdirSync(join(root, 'nuvro/runs'), { recursive: true })
    for (let minutes = 0; minutes < 20_000; minutes++) {
      const finishedAt = new Date(Date.now() - minutes * 60_000)
      const file = join(root, `nuvro/runs/team-hub-loop-cadence-${isoFileStamp(finishedAt)}.json`)
      writeFileSync(file, JSON.stringify({ ok: true, finishedAt, executedCount: 1, runnableCount: 1 }))
    }
    const runs: number[] = []
    while (runs.length < 15) {
      const start = performance.now()
      const { state } = await readTeamLoopPulse(root, { home: root })
      if (state !== 'working') throw new Error(`The loop reads as ${state}.`)
      runs.push(performance.now() - start)
    }
    return [{ name: 'The loop pulse among 20,000 receipts', unit: 'ms', runs, aim: 100 }]
  } finally {
    rmSync(root, { recursive: true, force: true })
  }
}
