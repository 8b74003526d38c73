/**
 * Missions, as lines of `.nuvro/state/missions.jsonl`. A mission's objective says how its run goes: one that begins with
 * "fails", "errs", "sleeps" or "rambles" does that, and every other has one good tick.
 */
import { appendFileSync } from 'node:fs'
import { args, fail, hasFlag, print, readText } from '../tool.js'

const FILE = '.nuvro/state/missions.jsonl'

export const commands = {
  'mission run': run,
  'mission stop': () => print({ ok: true, mission: change(named(), { status: 'stopped' }) }),
}

const behaviours = {
  /** The runner itself gives up. */
  fails() {
    console.error('the verifier could not be started')
    process.exitCode = 2
  },
  /** The runner ends well, its tick doesn't. */
  errs: () => print({ ok: true, ticks: [{ status: 'failed', reason: 'the verifier did not pass' }] }),
  sleeps() {
    console.log('tick 1 begins')
    setInterval(() => {}, 1000)
  },
  /** A blank line, one that spans many chunks, and one without its line break. */
  rambles: () => process.stdout.write(`  \r\n${'€'.repeat(200_000)}\nthe end `),
}

function run() {
  const mission = named()
  const [word] = mission.objective.split(' ')
  if (Object.hasOwn(behaviours, word)) return behaviours[word]()
  const status = hasFlag('--complete-on-pass') && !mission.always_on ? 'complete' : 'ready'
  const ticked = change(mission, { status, last_tick_at: new Date().toISOString() })
  print({ ok: true, mission: ticked, ticks: [{ ok: true, status: 'ran' }] })
}

function named() {
  const lines = readText(FILE).split('\n').filter(Boolean)
  return (
    lines.map(line => JSON.parse(line)).findLast(({ id }) => id === args[2]) ?? fail(`no mission ${args[2]}`)
  )
}

function change(mission, fields) {
  const changed = { ...mission, ...fields, updated_at: new Date().toISOString() }
  appendFileSync(FILE, `${readText(FILE).endsWith('\n') ? '' : '\n'}${JSON.stringify(changed)}\n`)
  return changed
}
