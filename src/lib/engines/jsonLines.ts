import type { Readable } from 'node:stream'
import { jsonOf } from '../base/json/json'

/** Hands over the value of every line that a program prints; what is no JSON is left out. */
export function readJsonLines(stream: Readable, take: (value: unknown) => void): void {
  let rest = ''

  function takeLine(line: string): void {
    const value = jsonOf(line)
    if (value !== undefined) take(value)
  }

  stream.setEncoding('utf8')
  stream.on('data', (text: string) => {
    const [first = '', ...others] = text.split('\n')
    rest += first
    for (const next of others) {
      takeLine(rest)
      rest = next
    }
  })
  // The last line may come without a line break.
  stream.on('end', () => takeLine(rest))
}
