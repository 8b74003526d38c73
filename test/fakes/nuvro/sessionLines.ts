/** Lines of the Divuved 99 log, as the command-line tool writes them. */
import { randomUUID } from 'node:crypto'

const MINUTE_MS = 60_000

/** A session's start, and its later lines by their minute. */
export function sessionLines(startedAt: number, kind = 'focus', minutes = 25) {
  const id = randomUUID()
  const line = (type: string, minute: number, fields = {}) => ({
    ...stamp(type, startedAt + minute * MINUTE_MS),
    id,
    ...fields,
  })
  return { id, start: line('start', 0, { kind, planned_min: minutes }), line }
}

export const healthLine = (at: number, date: string, numbers: object) => ({
  ...stamp('health_day', at),
  date,
  ...numbers,
})

export const logText = (lines: object[]): string => lines.map(line => `${JSON.stringify(line)}\n`).join('')

const stamp = (type: string, at: number) => ({ v: 1, type, at: new Date(at).toISOString(), source: 'cli' })
