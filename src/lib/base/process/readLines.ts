import type { Readable } from 'node:stream'
import { jsonOf } from '../json/json'

/**
 * Hands over every line that a program prints, without its line break, wherever the chunks happen to end. With `longest`,
 * no more of a line is kept than its beginning.
 */
export function readLines(stream: Readable, take: (line: string) => void, { longest = Infinity } = {}): void {
  let rest = ''

  function takeRest(next: string): void {
    const line = rest.endsWith('\r') ? rest.slice(0, -1) : rest
    rest = next.slice(0, longest)
    take(line)
  }

  stream.setEncoding('utf8')
  stream.on('data', (text: string) => {
    const [first = '', ...others] = text.split('\n')
    if (rest.length < longest) rest += first.slice(0, longest - rest.length)
    for (const next of others) takeRest(next)
  })
  // The last line may come without a line break.
  stream.on('end', () => rest && takeRest(''))
}

/** Hands over the value of every line; what is no JSON is left out. */
export function readJsonLines(stream: Readable, take: (value: unknown) => void): void {
  readLines(stream, line => {
    const value = jsonOf(line)
    if (value !== undefined) take(value)
  })
}
