/**
 * Missions, as lines of `.nuvro/state/missions.jsonl`. A mission's objective says how its run goes: one that begins with
 * "fails", "errs", "sleeps" or "rambles" does that, and every other has one good tick.
 */
import { randomUUID } from 'node:crypto'
import { appendFileSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { openTaskStore, record } from '../taskStore.js'
import { args, fail, hasFlag, option, print, readText, writeJson } from '../tool.js'

const FILE = '.nuvro/state/missions.jsonl'

export const commands = {
  'mission start': start,
  'mission run': run,
  'member run': runAsMember,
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

function start() {
  const mission = { id: `mission-${randomUUID().slice(0, 8)}`, objective: args[2], status: 'ready' }
  mkdirSync(dirname(FILE), { recursive: true })
  print({ ok: true, mission: change(mission, { owner: option('--owner'), task_ids: [option('--task')] }) })
}

/** One tick on a mission that is bound to a task: its check passes and leaves a receipt, and the task is up for review. */
function runAsMember() {
  const { tasks, commit } = openTaskStore()
  const task =
    tasks.find(({ id }) => named(option('--mission')).task_ids.includes(id)) ?? fail('no such task')
  const [at, receipt] = [new Date().toISOString(), `nuvro/runs/task-${task.id}.json`]
  writeJson(receipt, {
    schema: 'nuvro.task_receipt.v1',
    task_id: task.id,
    at,
    result: { passed: true, exit: 0 },
  })
  const latest = { ok: true, member: args[2], status: 'completed', task_id: task.id, finished_at: at }
  writeJson(`.nuvro/state/member-loops/${args[2]}.latest.json`, latest)
  const review = { proof: `npm test passed. Receipt: ${receipt}`, approval_status: 'pending' }
  commit({
    task: record(task, 'proof_ready', {}, { status: 'review', result: 'Ready for you to look at.', review }),
  })
}

function run() {
  const mission = named()
  const [word] = mission.objective.split(' ')
  if (Object.hasOwn(behaviours, word)) return behaviours[word]()
  const status = hasFlag('--complete-on-pass') && !mission.always_on ? 'complete' : 'ready'
  const ticked = change(mission, { status, last_tick_at: new Date().toISOString() })
  print({ ok: true, mission: ticked, ticks: [{ ok: true, status: 'ran' }] })
}

function named(wanted = args[2]) {
  const lines = readText(FILE).split('\n').filter(Boolean)
  return (
    lines.map(line => JSON.parse(line)).findLast(({ id }) => id === wanted) ?? fail(`no mission ${wanted}`)
  )
}

function change(mission, fields) {
  const changed = { ...mission, ...fields, updated_at: new Date().toISOString() }
  appendFileSync(FILE, `${/[^\n]$/.test(readText(FILE)) ? '\n' : ''}${JSON.stringify(changed)}\n`)
  return changed
}
