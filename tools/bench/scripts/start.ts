import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { buildSampleScript } from '../../../test/support/sampleScript/build'
import type { Measure } from '../measurement'
import { withHome } from '../running'

const rounds = 31

/** Measures what the common frame of all scripts costs, with a script that does nothing. */
export const measure: Measure = () =>
  withHome(async folder => {
    const script = await buildSampleScript(folder)
    const empty = join(folder, 'empty.js')
    writeFileSync(empty, '')
    const runs: number[] = []
    const bare: number[] = []
    for (let round = 0; round < rounds; round++) {
      runs.push(timeOf(script))
      bare.push(timeOf(empty))
    }
    return [
      {
        name: 'A script from start to end',
        unit: 'ms',
        runs,
        bare: { name: 'bare Node.js', runs: bare },
        aim: 1.5,
      },
    ]
  })

function timeOf(file: string): number {
  const started = performance.now()
  execFileSync(process.execPath, [file])
  return performance.now() - started
}
