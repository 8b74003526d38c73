/** What all commands of the stand-in share. They run in the project's folder and keep their state in its files. */
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

export const args = process.argv.slice(2)

export const hasFlag = name => args.includes(name)

export const option = name => (hasFlag(name) ? args[args.indexOf(name) + 1] : null)

export const print = result => console.log(JSON.stringify(result, null, 2))

export function fail(reason) {
  console.error(`nuvro: ${reason}`)
  process.exit(1)
}

export const readText = file => (existsSync(file) ? readFileSync(file, 'utf8') : '')

export const readJson = file => (existsSync(file) ? JSON.parse(readText(file)) : undefined)

/** In one step: the application reads these files at any moment. */
export function writeJson(file, value) {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(`${file}.${process.pid}.tmp`, `${JSON.stringify(value, null, 2)}\n`)
  renameSync(`${file}.${process.pid}.tmp`, file)
}

/** Commands run side by side, so each change of a store holds a lock. Answers how to let go of it. */
export function takeLock(folder) {
  mkdirSync(dirname(folder), { recursive: true })
  while (!tryLock(folder)) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 10)
  function unlock() {
    process.off('exit', unlock)
    removeLock(folder)
  }
  process.once('exit', unlock)
  return unlock
}

function tryLock(folder) {
  try {
    mkdirSync(folder)
    return true
  } catch {
    // The holder was killed.
    if (Date.now() - statSync(folder, { throwIfNoEntry: false })?.mtimeMs > 5000) removeLock(folder)
    return false
  }
}

/** Another command may have removed it at the same moment. */
const removeLock = folder => rmSync(folder, { recursive: true, force: true })
