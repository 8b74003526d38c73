/**
 * A lock on a file that the system takes back the moment its holder ends, however it ends. This is plain JavaScript
 * without any package: `npm start` takes one before it has installed anything, and where a package can't be compiled,
 * a second copy must still not work on the first one's data.
 */
import { closeSync, constants, openSync, statSync } from 'node:fs'
import { createServer } from 'node:net'

/** How long a holder that is just ending may keep the next one waiting. */
const PATIENCE_MS = 100
const BETWEEN_TRIES_MS = 10

/** Opens a file only if it can be locked at once. Node.js has no name for these. */
const LOCKING = { darwin: 0x20 | 0x4, win32: 0x10000000 }

/**
 * Answers what gives the lock back sooner, or null when somebody else holds it. Fails when the folder allows no locks.
 * @param {string} path
 * @returns {(() => void) | null}
 */
export function lockFile(path) {
  const lock = process.platform === 'linux' ? lockByAddress : lockByOpening
  const deadline = Date.now() + PATIENCE_MS
  let unlock = lock(path)
  while (!unlock && Date.now() < deadline) {
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, BETWEEN_TRIES_MS)
    unlock = lock(path)
  }
  return unlock
}

/** @param {string} path */
function lockByOpening(path) {
  const flags = LOCKING[/** @type {keyof typeof LOCKING} */ (process.platform)] ?? 0
  try {
    const file = openSync(path, constants.O_RDWR | constants.O_CREAT | flags, 0o600)
    return () => closeSync(file)
  } catch (error) {
    if (['EAGAIN', 'EBUSY'].includes(/** @type {NodeJS.ErrnoException} */ (error).code ?? '')) return null
    throw error
  }
}

/**
 * Linux locks no file for Node.js, but gives an address in memory to one process only.
 * @param {string} path
 */
function lockByAddress(path) {
  closeSync(openSync(path, 'a', 0o600))
  const { dev, ino } = statSync(path)
  const holder = createServer(caller => caller.destroy())
  // One that is taken is told at once, and a second time in this way.
  holder.on('error', () => {})
  holder.listen(`\0nuvro-lock-${dev}-${ino}`)
  if (!holder.listening) return null
  holder.unref()
  return () => void holder.close()
}
