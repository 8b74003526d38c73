/** Works around two faults of the library. Both use its internals, so check them when it is upgraded. */
import { readSync, writeSync } from 'node:fs'
import type { Readable } from 'node:stream'
import type { IPty } from '@lydell/node-pty'
import { codeOf } from '../base/errors'

const RETRY_MS = 2
/** More than any system buffers for a terminal. */
const LARGEST_REST = 131_072

/** The undeclared fields of a pseudo-terminal, which exist everywhere except on Windows. */
interface Descriptor {
  /** Non-blocking. */
  fd: number
  _socket: Readable
}

/**
 * While the program doesn't read, the library's own `write` blocks the main thread: one large paste would freeze every
 * window. This writes as much as the terminal accepts, and the rest a little later.
 */
export function createInputQueue(pty: IPty): (text: string) => void {
  const { fd, _socket: socket } = pty as IPty & Descriptor
  const waiting: Buffer[] = []

  function drain(): void {
    try {
      // After closing, the descriptor may belong to another file.
      while (waiting[0] && !socket.destroyed) {
        waiting[0] = waiting[0].subarray(writeSync(fd, waiting[0]))
        if (waiting[0].length === 0) waiting.shift()
      }
    } catch (error) {
      // Any other error means that the shell is ending, which its exit reports.
      if (codeOf(error) === 'EAGAIN') return void setTimeout(drain, RETRY_MS).unref()
    }
    waiting.length = 0
  }

  return text => {
    if (waiting.push(Buffer.from(text)) === 1) drain()
  }
}

/**
 * Soon after an exit, the library closes the terminal without reading the rest: a long output would lose its last
 * lines.
 */
export function readRestBeforeClosing(pty: IPty): void {
  const { fd, _socket: socket } = pty as IPty & Descriptor
  const destroy = socket.destroy.bind(socket)
  socket.destroy = error => {
    if (socket.destroyed) return socket
    // Reading empties the socket's buffer first, which goes to its listeners.
    while (socket.read() !== null);
    const rest = readWhatIsThere(fd)
    if (rest) socket.emit('data', rest)
    return destroy(error)
  }
}

function readWhatIsThere(fd: number): string {
  const bytes = Buffer.allocUnsafe(LARGEST_REST)
  let length = 0
  try {
    for (let count = 1; count > 0 && length < bytes.length; length += count)
      count = readSync(fd, bytes.subarray(length))
  } catch {
    // This error is how a terminal reports its end.
  }
  return bytes.toString('utf8', 0, length)
}
