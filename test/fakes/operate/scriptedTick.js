/**
 * Stands in for the operate script where only its starter is tested. `tick.json` in the project says what it does
 * (`ScriptedTick` in `loopsAtWork.ts`); its command lines are written down in `ticks.jsonl`.
 */
import { appendFileSync, existsSync, readFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'

const args = process.argv.slice(2)
const plan = JSON.parse(readFileSync('tick.json', 'utf8'))
const { stderr = [], payload, code = 0, until } = plan.onModel?.[args[args.indexOf('--model') + 1]] ?? plan

appendFileSync('ticks.jsonl', `${JSON.stringify(args)}\n`)
for (const line of stderr) console.error(line)
while (until && !existsSync(until)) await sleep(20)
if (payload) console.log(JSON.stringify(payload, null, 2))
process.exitCode = code
