import type { Readable } from 'node:stream'

export const LONGEST_WORKER_LINE = 1_048_576

/**
 * Hands over a child's output line by line, and never holds more than one limit of it. Of a longer line `onOversize`
 * gets the beginning, and `onLine` nothing.
 */
export function readWorkerLines(
  stream: Readable,
  onLine: (line: string) => void,
  onOversize: (beginning: string) => void = () => {},
): void {
  let line = ''
  let isOversized = false

  function add(piece: string): void {
    const room = LONGEST_WORKER_LINE - line.length
    isOversized ||= piece.length > room
    line += piece.slice(0, room)
  }

  function finish(): void {
    if (isOversized) onOversize(line)
    else onLine(line.endsWith('\r') ? line.slice(0, -1) : line)
    line = ''
    isOversized = false
  }

  stream.setEncoding('utf8')
  stream.on('data', (text: string) => {
    for (const [index, piece] of text.split('\n').entries()) {
      if (index > 0) finish()
      add(piece)
    }
  })
  stream.on('end', () => line && finish())
}
