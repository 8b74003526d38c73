/** `product-score [--json]`: measures the project in the current folder and writes its score file. */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { measureProductScore } from '../src/lib/pains/productScore/measure'
import { runScript } from './lib/runScript'

runScript({ options: { json: { type: 'boolean' } } }, async ({ values }) => {
  const score = await measureProductScore({
    root: process.cwd(),
    telemetryPath: join(homedir(), '.tarquen/telemetry.jsonl'),
    env: process.env,
  })
  const lines = score.lines.map(({ id, value, pass }) => `${id}: ${value ?? 'unmeasured'} (pass ${pass})`)
  console.log(values.json ? JSON.stringify(score, null, 2) : lines.join('\n'))
  return 0
})
