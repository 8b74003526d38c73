/** Stands in for a team checkout's `scripts/gate-sweep`: it really runs each `scripts/test-*`, and prints the receipt. */
import { spawnSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { parseArgs } from 'node:util'

const { values } = parseArgs({
  options: { json: { type: 'boolean' }, 'timeout-ms': { type: 'string' }, include: { type: 'string' } },
})

const results = readdirSync('scripts')
  .map(name => `scripts/${name}`)
  .filter(file => file.startsWith('scripts/test-') && new RegExp(values.include ?? '').test(file))
  .map(file => {
    console.log(`running ${file}`)
    const run = spawnSync(process.execPath, [file], {
      encoding: 'utf8',
      timeout: Number(values['timeout-ms']),
    })
    return { file, status: run.status === 0 ? 'ok' : 'fail', tail: (run.stdout + run.stderr).trim() }
  })

const ok = results.filter(({ status }) => status === 'ok').length
if (values.json) console.log(JSON.stringify({ kind: 'gate_sweep', total: results.length, ok, results }))
console.log(JSON.stringify({ kind: 'timing', seconds: process.uptime() }))
process.exitCode = ok === results.length ? 0 : 1
