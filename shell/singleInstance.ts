/**
 * Makes sure that only one copy runs per app-data folder. The first copy holds the system's own lock on a file, which
 * the system releases the moment the copy ends, for whatever reason. A later copy leaves its arguments in the folder
 * beside that file, and ends once the running copy has picked them up. A copy that is about to end picks up nothing:
 * then the later copy waits for the lock, and runs.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  unwatchFile,
  watch,
  watchFile,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { lockFile } from './fileLock'

export interface SingleInstance {
  /**
   * Returns true if this copy is the one that runs. Blocks until that is decided. Fails if the folder allows no locks.
   */
  requestSingleInstanceLock(): boolean
  letNextCopyWait(): void
}

export interface SingleInstanceNeeds {
  /** Returns the app-data folder. Called only when the lock is requested. */
  userData: () => string
  /** Called after a later copy was started with these arguments, in this folder, and has ended again. */
  secondInstance: (argv: string[], workingDirectory: string) => void
}

/** Longer than any copy takes to end. Older arguments were meant for a copy that has ended, and are ignored. */
const PATIENCE_MS = 15_000
/** How long somebody who is deleting the folder may take to finish. */
const DELETING_MS = 200

export function createSingleInstance({ userData, secondInstance }: SingleInstanceNeeds): SingleInstance {
  let release: (() => void) | null = null
  let isLeaving = false

  return {
    requestSingleInstanceLock() {
      if (release) return true
      const folder = join(userData(), 'instance')
      mkdirSync(folder, { recursive: true, mode: 0o700 })
      return hold(folder) || takeOver(folder)
    },
    letNextCopyWait() {
      isLeaving = true
    },
  }

  /** Returns false as soon as the running copy has picked up our arguments, and true if this copy got the lock. */
  function takeOver(folder: string): boolean {
    const message = leaveArguments(folder)
    const deadline = Date.now() + PATIENCE_MS
    // Each attempt waits a moment for the lock.
    while (existsSync(message) && Date.now() < deadline) {
      if (!hold(folder)) continue
      rmSync(message, { force: true })
      return true
    }
    return false
  }

  function hold(folder: string): boolean {
    const lock = join(folder, 'lock')
    const unlock = lockFile(lock)
    if (!unlock) return false
    const locked = identityOf(lock)
    let again: NodeJS.Timeout | undefined
    function look() {
      if (isLeaving) return
      if (identityOf(lock) === locked) pickUpArguments(folder, secondInstance)
      else again ??= setTimeout(holdAgain, DELETING_MS, folder).unref()
    }
    // Another copy may have left its arguments before we began to watch the folder.
    const first = setImmediate(look)
    const stopWatching = watchFolder(folder, look)
    release = () => {
      clearImmediate(first)
      clearTimeout(again)
      stopWatching()
      unlock()
    }
    return true
  }

  /** Locks the file anew after somebody has deleted it: the old lock no longer keeps other copies out. */
  function holdAgain(folder: string) {
    release?.()
    release = null
    try {
      if (!existsSync(folder)) mkdirSync(folder, { mode: 0o700 })
      hold(folder)
    } catch {
      // The whole app-data folder has been deleted. This copy runs on without a lock.
    }
  }
}

function identityOf(file: string): number | undefined {
  try {
    return statSync(file).ino
  } catch {
    return undefined
  }
}

/** Writes our arguments to a file, and returns its path. */
function leaveArguments(folder: string): string {
  const file = join(folder, `${process.pid}.json`)
  const message: Message = { argv: process.argv, workingDirectory: process.cwd(), at: Date.now() }
  writeFileSync(`${file}.new`, JSON.stringify(message))
  renameSync(`${file}.new`, file)
  return file
}

interface Message {
  argv: string[]
  workingDirectory: string
  at: number
}

function pickUpArguments(folder: string, secondInstance: SingleInstanceNeeds['secondInstance']) {
  for (const name of namesIn(folder).filter(name => name.endsWith('.json'))) {
    const message = take(join(folder, name))
    if (message && Date.now() - message.at < PATIENCE_MS)
      secondInstance(message.argv, message.workingDirectory)
  }
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder)
  } catch {
    // The folder is being deleted at this moment.
    return []
  }
}

function take(file: string): Message | undefined {
  try {
    const text = readFileSync(file, 'utf8')
    rmSync(file)
    const { argv, workingDirectory, at } = JSON.parse(text)
    if ([...argv, workingDirectory].every(part => typeof part === 'string'))
      return { argv: [...argv], workingDirectory, at: Number(at) }
  } catch {
    // The file was cut short by a crash of the machine, or doesn't come from a copy at all.
  }
}

function watchFolder(folder: string, changed: () => void): () => void {
  try {
    const watcher = watch(folder, { persistent: false }, changed)
    watcher.on('error', () => watcher.close())
    return () => watcher.close()
  } catch {
    // The system allows only a limited number of watchers, and other programs may use them all.
    watchFile(folder, { persistent: false, interval: 1000 }, changed)
    return () => unwatchFile(folder, changed)
  }
}
