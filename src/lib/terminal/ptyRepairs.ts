/** Two faults of the library, mended from outside. Both lean on its inner parts: look again when it is upgraded. */
import { readSync, writeSync } from 'node:fs'
import type { Readable } from 'node:stream'
import type { IPty } from '@lydell/node-pty'
import { codeOf } from '../base/errors'

const RETRY_MS = 2
/** More than any system holds back for a terminal. */
const LARGEST_REST = 131_072

/** What a pseudo-terminal has beyond its declared type, everywhere but on Windows. */
interface Descriptor {
  /** Doesn't block. */
  fd: number
  _socket: Readable
}

/**
 * The library's own `write` spins on the main thread for as long as the program doesn't read: one large paste would
 * freeze every window. This writes what the terminal takes at once, and offers the rest again a little later.
 */
export function createInputQueue(pty: IPty): (text: string) => void {
  const { fd, _socket: socket } = pty as IPty & Descriptor
  const waiting: Buffer[] = []

  function drain(): void {
    try {
      // Once it is closed, the number may be another file's.
      while (waiting[0] && !socket.destroyed) {
        waiting[0] = waiting[0].subarray(writeSync(fd, waiting[0]))
        if (waiting[0].length === 0) waiting.shift()
      }
    } catch (error) {
      // Any other failure means that the shell is going, and its exit tells of that.
      if (codeOf(error) === 'EAGAIN') return void setTimeout(drain, RETRY_MS).unref()
    }
    waiting.length = 0
  }

  return text => {
    if (waiting.push(Buffer.from(text)) === 1) drain()
  }
}

/** Soon after an exit the library closes the terminal, whatever is still unread: a long output would lose its last lines. */
export function readRestBeforeClosing(pty: IPty): void {
  const { fd, _socket: socket } = pty as IPty & Descriptor
  const destroy = socket.destroy.bind(socket)
  socket.destroy = error => {
    if (socket.destroyed) return socket
    // What it holds comes first, and goes to its listeners by being read.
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
    // That is how a terminal says that there is no more.
  }
  return bytes.toString('utf8', 0, length)
}
