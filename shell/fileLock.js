/**
 * A lock on a file that the system releases the moment its holder ends, for whatever reason. This is plain JavaScript
 * without any package: `npm start` needs a lock before it has installed anything. And if a package can't be compiled, a
 * second copy must still not work on the first one's data.
 */
import { closeSync, constants, openSync, statSync } from 'node:fs'
import { createServer } from 'node:net'

/** How long to wait for a lock whose holder may just be ending. */
const PATIENCE_MS = 100
const BETWEEN_TRIES_MS = 10

/** Flags that open a file only if it can be locked at once. Node.js has no names for them. */
const LOCKING = { darwin: 0x20 | 0x4, win32: 0x10000000 }

/**
 * Locks a file. Returns a function that releases the lock, or null if another process holds it. Fails if the folder
 * allows no locks.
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
 * Locks a file on Linux, where Node.js can't do it. But an address in memory can belong to only one process.
 * @param {string} path
 */
function lockByAddress(path) {
  closeSync(openSync(path, 'a', 0o600))
  const { dev, ino } = statSync(path)
  const holder = createServer(caller => caller.destroy())
  // `listening` already tells whether the address is taken. This error reports it once more.
  holder.on('error', () => {})
  holder.listen(`\0nuvro-lock-${dev}-${ino}`)
  if (!holder.listening) return null
  holder.unref()
  return () => void holder.close()
}
