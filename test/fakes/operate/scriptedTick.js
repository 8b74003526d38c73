/**
 * Stands in for the operate script where only its starter is tested. `tick.json` in the project says what it does
 * (`ScriptedTick` in `scriptTicks.ts`); its command lines are written down in `ticks.jsonl`.
 */
import { appendFileSync, existsSync, readFileSync, writeFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'

const args = process.argv.slice(2)
const plans = [JSON.parse(readFileSync('tick.json', 'utf8'))].flat()
const earlier = existsSync('ticks.jsonl') ? readFileSync('ticks.jsonl', 'utf8').split('\n').length - 1 : 0
const plan = plans[earlier] ?? plans.at(-1)
const { stderr = [], payload, code = 0, until } = plan.onModel?.[args[args.indexOf('--model') + 1]] ?? plan

if (plan.ignoresStop) process.on('SIGTERM', () => {})
appendFileSync('ticks.jsonl', `${JSON.stringify(args)}\n`)
for (const line of stderr) console.error(line)
while (until && !existsSync(until)) await sleep(20)
const schema = 'nuvro.member_operate.v1'
if (payload) console.log(JSON.stringify({ schema, ...payload }, null, 2))
if (payload && args.includes('--receipt'))
  writeFileSync(args[args.indexOf('--receipt') + 1], JSON.stringify(payload))
process.exitCode = code
