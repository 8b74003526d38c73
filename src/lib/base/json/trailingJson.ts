import { isRecord, jsonOf } from './json'

const MOST_TRIES = 50

/** The JSON object that a program printed last, after whatever else it had to say. */
export function parseTrailingJsonObject(output: string): Record<string, unknown> | null {
  const starts = Array.from(output.matchAll(/(?<![^\n])\{/g), match => match.index)
  for (const start of starts.slice(-MOST_TRIES).reverse()) {
    const value = jsonOf(output.slice(start))
    if (isRecord(value)) return value
  }
  return null
}

/** The value that a program printed: its whole output, else the last line that is JSON. Null when there is none. */
export function parseLastJsonLine(output: string): unknown {
  for (const text of [output, ...output.split('\n').reverse()]) {
    const value = jsonOf(text.trim())
    if (value !== undefined) return value
  }
  return null
}
