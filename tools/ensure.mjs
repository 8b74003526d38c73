/**
 * Makes changes to this checkout, such as its packages and its build: by one command at a time, ended at once by
 * Ctrl+C, and with a clear message if only the person can help.
 */
import { spawn } from 'node:child_process'
import fs from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { lockFile } from '../shell/fileLock.js'
import { root } from './root.mjs'

/** With less free space, nothing can be installed or built. */
const LEAST_ROOM_BYTES = 10 * 1024 * 1024
const ENDINGS = /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP'])

/**
 * Runs `make`, unless the file `note` says that it is done already.
 * @param {{ note: string, wanted: string, make: () => Promise<void> }} work
 */
export async function ensure({ note, wanted, make }) {
  const stands = () => fs.existsSync(note) && fs.readFileSync(note, 'utf8') === wanted
  if (stands()) return
  try {
    const unlock = await lockCheckout()
    // Another command may have done it meanwhile.
    if (!stands()) {
      await make()
      fs.writeFileSync(note, wanted)
    }
    unlock()
  } catch (error) {
    const { code = '', path = root } = /** @type {NodeJS.ErrnoException} */ (error)
    if (code === 'ENOSPC') leaveFullDisk()
    if (!['EACCES', 'EPERM', 'EROFS'].includes(code)) throw error
    leave(
      `Nuvro may not write in ${dirname(path)}. Change that folder's permissions, or clone it into one of your own.`,
    )
  }
}

async function lockCheckout() {
  const dist = join(root, 'dist')
  fs.mkdirSync(dist, { recursive: true })
  for (let isTold = false; ; isTold = true) {
    const unlock = lockFile(join(dist, '.changing'))
    if (unlock) return unlock
    if (!isTold) console.error('Waiting for another command that installs or builds here.')
    await sleep(200)
  }
}

/**
 * Runs a program to its end. Returns whether it succeeded.
 * @param {string} program
 * @param {string[]} args
 * @param {2 | 'ignore'} output
 * @returns {Promise<boolean>}
 */
export function run(program, args, output = 2) {
  const isWindows = process.platform === 'win32'
  return new Promise(resolve => {
    // The program gets a process group of its own. Otherwise Ctrl+C would reach npm, which first finishes and then
    // undoes everything, for a minute.
    const child = spawn(program, args, {
      cwd: root,
      stdio: ['ignore', output, output],
      shell: isWindows,
      detached: !isWindows,
    })
    function end() {
      if (child.pid && !isWindows) process.kill(-child.pid, 'SIGKILL')
      process.exit(1)
    }
    /** @param {boolean} wentWell */
    function ended(wentWell) {
      for (const signal of ENDINGS) process.off(signal, end)
      resolve(wentWell)
    }
    for (const signal of ENDINGS) process.on(signal, end)
    child.on('error', () => ended(false))
    child.on('exit', status => ended(status === 0))
  })
}

/** Ends with a message if the disk is full: npm reports success even if it could write only half of the packages. */
export function leaveOnFullDisk() {
  const { bavail, bsize } = fs.statfsSync(root)
  if (bavail * bsize < LEAST_ROOM_BYTES) leaveFullDisk()
}

const leaveFullDisk = () => leave('The disk is full. Free some space and start it again.')

/**
 * @param {string} reason
 * @returns {never}
 */
export function leave(reason) {
  console.error(reason)
  process.exit(1)
}
