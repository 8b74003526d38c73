/**
 * A small program beside the main process that ends its children with all that they have started: when it is told to,
 * and when its input closes, as it does however the main process ends. `tiedChild.ts` starts it and speaks to it, in
 * one line of JSON for each order. It is plain JavaScript and imports nothing of ours, so that it runs unbuilt too.
 *
 * Tools start their own groups and sessions, and once their parent has gone nothing says whose they were. So the keeper
 * knows a family in two ways: it looks at it every two seconds, and it searches for the mark that a family inherits in
 * its environment. macOS hides the environment of its own programs: one of those escapes if it loses its parent before
 * it was ever seen.
 */
import { execFile } from 'node:child_process'
import { createInterface } from 'node:readline'
import { setTimeout as pause } from 'node:timers/promises'

/**
 * @typedef {{ order: 'keep' | 'end' | 'release', leader?: number, mark: string, graceMs: number, isUntied?: boolean, isTold?: boolean }} KeeperOrder
 * @typedef {{ mark: string, known: Set<number>, ending?: Promise<void> }} Family `known` holds processes and groups.
 * @typedef {{ pid: number, parent: number, group: number, command: string }} Running
 */

const LOOK_EVERY_MS = 2000
const LOOK_AGAIN_MS = 50
/** The grace once the main process has gone. */
const GRACE_WITHOUT_US_MS = 500
/** What was started just before its parent was killed needs another round. */
const KILL_ROUNDS = 5
/** On macOS `open` hands its environment to the application that it opens for the person. */
const DESKTOP_APPLICATION = /^\S*\/Applications\/[^=]*\.app\/Contents\/MacOS\//

/** On macOS "e" stands for every process, and "E" for the environment. */
const WITH_ENVIRONMENT = process.platform === 'darwin' ? '-axEww' : 'axeww'

/** @type {Map<string, Family>} */
const families = new Map()
let giveUpAt = Number.POSITIVE_INFINITY

// The keeper must survive a signal to all. The end of its input tells it when to go.
for (const name of ['SIGTERM', 'SIGINT', 'SIGHUP']) process.on(name, () => {})
process.stdout.on('error', () => {})
void keepLooking()

for await (const line of createInterface({ input: process.stdin })) {
  const given = /** @type {KeeperOrder} */ (JSON.parse(line))
  const { order, leader, mark } = given
  const family = families.get(mark) ?? { mark, known: new Set() }
  // A mark's first order has no leader yet.
  if (leader && (order === 'keep' || !families.has(mark))) family.known.add(leader)
  families.set(mark, family)
  if (order === 'end') family.ending ??= end(family, given)
  if (order === 'release') families.delete(mark)
}
giveUpAt = Date.now() + GRACE_WITHOUT_US_MS
for (const family of families.values()) family.ending ??= end(family, { graceMs: GRACE_WITHOUT_US_MS })

async function keepLooking() {
  for (;;) {
    await pause(LOOK_EVERY_MS, undefined, { ref: false })
    const living = [...families.values()].filter(({ ending, known }) => !ending && known.size > 0)
    const all = living.length > 0 && (await runningProcesses({ withEnvironment: false }))
    if (all) for (const family of living) if (!family.ending) membersOf(family, all)
  }
}

/**
 * Asks first, then kills, and tells the mark when it is done. A family that isn't tied to the main process keeps its grace
 * also after that has gone. A leader that was told to end ends the others itself: they are asked only if it goes before them.
 * @param {Family} family
 * @param {Pick<KeeperOrder, 'graceMs' | 'leader' | 'isUntied' | 'isTold'>} order
 */
async function end(family, { graceMs, leader = 0, isUntied, isTold }) {
  async function look() {
    const all = await runningProcesses({ withEnvironment: true })
    // Without a list of processes, their groups are asked.
    return all ? membersOf(family, all) : [...family.known].map(id => -id).filter(group => signal(group, 0))
  }

  let members = await look()
  let isAsked = false
  const forceAt = Date.now() + graceMs
  while (members.length > 0 && Date.now() < (isUntied ? forceAt : Math.min(forceAt, giveUpAt))) {
    if (!isAsked && !(isTold && members.includes(leader))) {
      for (const pid of members) signal(pid, 'SIGTERM')
      isAsked = true
    }
    await pause(LOOK_AGAIN_MS)
    members = await look()
  }
  for (let round = 0; members.length > 0 && round < KILL_ROUNDS; round++) {
    for (const pid of members) signal(pid, 'SIGKILL')
    members = await look()
  }
  families.delete(family.mark)
  process.stdout.write(`${family.mark}\n`)
}

/**
 * The family's running processes. Only these stay known: the id of a dead process is given to another.
 * @param {Family} family
 * @param {Running[]} all
 */
function membersOf(family, all) {
  const { known, mark } = family
  const opened = withOffspring(all, ({ command }) => DESKTOP_APPLICATION.test(command))
  const members = withOffspring(
    all,
    one =>
      known.has(one.pid) || known.has(one.group) || (one.command.includes(`${mark}=`) && !opened.has(one)),
  )
  family.known = new Set()
  for (const { pid, group } of members) {
    family.known.add(pid)
    if (known.has(group)) family.known.add(group)
  }
  return [...members].map(({ pid }) => pid)
}

/**
 * The chosen ones with the groups that they lead and all that they have started.
 * @param {Running[]} all
 * @param {(one: Running) => boolean} isChosen
 */
function withOffspring(all, isChosen) {
  const found = new Set(all.filter(isChosen))
  // Grows while it is walked.
  for (const { pid } of found)
    for (const one of all) if (one.parent === pid || one.group === pid) found.add(one)
  return found
}

/**
 * Undefined where the system won't tell. The environment stands behind the command.
 * @param {{ withEnvironment: boolean }} options
 * @returns {Promise<Running[] | undefined>}
 */
function runningProcesses({ withEnvironment }) {
  const columns = ['pid', 'ppid', 'pgid', 'stat', ...(withEnvironment ? ['command'] : [])]
  // Some systems take all that follows the first "=" for that column's heading.
  const args = [withEnvironment ? WITH_ENVIRONMENT : 'ax', ...columns.flatMap(column => ['-o', `${column}=`])]
  return new Promise(resolve =>
    execFile('ps', args, { maxBuffer: Number.POSITIVE_INFINITY }, (error, list) => {
      if (error) return resolve(undefined)
      const rows = [...list.matchAll(/^ *(\d+) +(\d+) +(\d+) +[^Z\s]\S* *(.*)$/gm)]
      resolve(
        rows.map(([, pid, parent, group, command = '']) => ({
          pid: Number(pid),
          parent: Number(parent),
          group: Number(group),
          command,
        })),
      )
    }),
  )
}

/**
 * Whether there was anybody to receive it. A negative id names a group.
 * @param {number} pid
 * @param {NodeJS.Signals | 0} name
 */
function signal(pid, name) {
  try {
    return process.kill(pid, name)
  } catch {
    return false
  }
}
