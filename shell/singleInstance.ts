/**
 * One running copy per app-data folder. The first copy holds the system's own lock on a file, which the system takes
 * back the moment the copy ends, however it ends. A later copy leaves its arguments in the folder beside that file
 * before it goes, and the running copy picks them up.
 */
import {
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  unwatchFile,
  watch,
  watchFile,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'

export interface SingleInstance {
  /** True when this copy is the one that runs. Fails when the folder allows no locks. */
  requestSingleInstanceLock(): boolean
  hasSingleInstanceLock(): boolean
  releaseSingleInstanceLock(): void
}

export interface SingleInstanceNeeds {
  /** The app-data folder, asked when the lock is. */
  userData: () => string
  /** A later copy was started with these arguments, in this folder, and has left again. */
  secondInstance: (argv: string[], workingDirectory: string) => void
}

/** How long a copy that is just ending may keep the next one waiting. */
const PATIENCE_MS = 100
/** What nobody picked up by then was meant for a copy that has ended. */
const FORGOTTEN_AFTER_MS = 10_000

export function createSingleInstance({ userData, secondInstance }: SingleInstanceNeeds): SingleInstance {
  let release: (() => void) | null = null

  return {
    requestSingleInstanceLock() {
      if (release) return true
      const folder = join(userData(), 'instance')
      mkdirSync(folder, { recursive: true, mode: 0o700 })
      const unlock = lockFile(join(folder, 'lock'))
      if (!unlock) {
        leaveArguments(folder)
        return false
      }
      const stopListening = pickUpArguments(folder, secondInstance)
      release = () => {
        stopListening()
        unlock()
      }
      return true
    },
    hasSingleInstanceLock: () => release !== null,
    releaseSingleInstanceLock() {
      release?.()
      release = null
    },
  }
}

/** Node.js offers no file locks, SQLite does, on every system. Its file stays empty. */
function lockFile(path: string): (() => void) | null {
  const database = new Database(path, { timeout: PATIENCE_MS })
  try {
    database.exec('BEGIN IMMEDIATE')
    return () => database.close()
  } catch (error) {
    database.close()
    if (error instanceof Database.SqliteError && error.code === 'SQLITE_BUSY') return null
    throw error
  }
}

function leaveArguments(folder: string) {
  const file = join(folder, `${process.pid}.json`)
  const message: Message = { argv: process.argv, workingDirectory: process.cwd(), at: Date.now() }
  writeFileSync(`${file}.new`, JSON.stringify(message))
  renameSync(`${file}.new`, file)
}

interface Message {
  argv: string[]
  workingDirectory: string
  at: number
}

function pickUpArguments(folder: string, secondInstance: SingleInstanceNeeds['secondInstance']): () => void {
  function pickUp() {
    for (const name of readdirSync(folder).filter(name => name.endsWith('.json'))) {
      const { argv, workingDirectory, at } = take(join(folder, name))
      if (Date.now() - at < FORGOTTEN_AFTER_MS) secondInstance(argv, workingDirectory)
    }
  }
  // A copy may have been refused before the watching began.
  const first = setImmediate(pickUp)
  const stopWatching = watchFolder(folder, pickUp)
  return () => {
    clearImmediate(first)
    stopWatching()
  }
}

function take(file: string): Message {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    // Cut short by a crash of the machine.
    return { argv: [], workingDirectory: '', at: 0 }
  } finally {
    rmSync(file, { force: true })
  }
}

function watchFolder(folder: string, changed: () => void): () => void {
  try {
    const watcher = watch(folder, { persistent: false }, changed)
    watcher.on('error', () => watcher.close())
    return () => watcher.close()
  } catch {
    // The system hands out only so many watchers, and other programs may have taken them all.
    watchFile(folder, { persistent: false, interval: 1000 }, changed)
    return () => unwatchFile(folder, changed)
  }
}
