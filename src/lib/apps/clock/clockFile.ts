/** The clock on disk. A file with any error is refused as a whole, and stays unchanged. */
import { mkdir, readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import * as z from 'zod/mini'
import type { ClockState } from '../../../types'
import { checkPayload } from '../../base/answers'
import { ifMissing } from '../../base/errors'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { jsonOf } from '../../base/json/json'
import {
  emptyClock,
  LONGEST_RUN_MS,
  MAX_BREAK_MINUTES,
  MAX_FOCUS_MINUTES,
  MAX_ITEMS,
  MAX_LABEL,
} from './clockState'

export async function loadClock(file: string): Promise<ClockState> {
  const text = await readFile(file, 'utf8').catch(ifMissing)
  return text === undefined ? emptyClock() : readClock(text)
}

export async function saveClock(file: string, state: ClockState): Promise<void> {
  await mkdir(dirname(file), { recursive: true })
  await writeFileAtomic(file, `${JSON.stringify(state)}\n`, { mode: 0o600 })
}

const readClock = (text: string): ClockState => checkPayload(Stored, jsonOf(text), 'Unsupported Clock data.')

const whole = (min: number, max = Number.MAX_SAFE_INTEGER) => z.int().check(z.gte(min), z.lte(max))
const deadlineMs = whole(0, 8_640_000_000_000_000)
const named = {
  id: z.string().check(z.minLength(1), z.maxLength(80)),
  label: z.string().check(z.maxLength(MAX_LABEL)),
}

const runWith = <Shape extends z.core.$ZodShape>(shape: Shape) =>
  z.union([
    z.object({
      ...shape,
      status: z.enum(['running', 'finished', 'missed']),
      deadlineMs,
      remainingMs: z.null(),
    }),
    z.object({
      ...shape,
      status: z.literal('paused'),
      deadlineMs: z.null(),
      remainingMs: whole(1, LONGEST_RUN_MS),
    }),
  ])

const listWithUniqueIds = <Item extends { id: string }>(item: z.ZodMiniType<Item>) =>
  z.array(item).check(
    z.maxLength(MAX_ITEMS),
    z.refine(items => new Set(items.map(({ id }) => id)).size === items.length),
  )

const Stored = z.object({
  version: z.literal(1),
  alarms: listWithUniqueIds(
    z.object({
      ...named,
      deadlineMs,
      timeZone: z.string().check(z.maxLength(80), z.refine(isTimeZone)),
      status: z.enum(['scheduled', 'fired', 'missed']),
    }),
  ),
  timers: listWithUniqueIds(runWith({ ...named, durationMs: whole(1000, LONGEST_RUN_MS) })),
  pomodoro: z.nullable(
    runWith({
      phase: z.enum(['focus', 'break']),
      round: whole(1),
      focusMinutes: whole(1, MAX_FOCUS_MINUTES),
      breakMinutes: whole(1, MAX_BREAK_MINUTES),
    }),
  ),
})

function isTimeZone(timeZone: string): boolean {
  try {
    return Boolean(Intl.DateTimeFormat('en-US', { timeZone }))
  } catch {
    return false
  }
}
