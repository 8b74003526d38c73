/** The lines of the session log. The command-line tool and a phone write it too; unusable lines are skipped. */
import * as z from 'zod/mini'
import { parseJsonLines } from '../../base/files/jsonLinesFile'
import { allowedLength, KINDS } from './lengths'

export const Note = z.optional(z.string().check(z.regex(/^[^\r\n]*$/)))

const amount = z.optional(z.number().check(z.gte(0)))
const written = {
  v: z.literal(1),
  at: z.string().check(z.refine(at => Number.isFinite(Date.parse(at)))),
  source: z.enum(['cli', 'mac', 'ios']),
}
const ofSession = { ...written, id: z.guid() }

const LogRecord = z.discriminatedUnion('type', [
  z
    .object({ ...ofSession, type: z.literal('start'), kind: z.enum(KINDS), planned_min: z.number() })
    .check(z.refine(({ kind, planned_min }) => allowedLength(kind, planned_min))),
  z.object({ ...ofSession, type: z.enum(['pause', 'resume']) }),
  z.object({
    ...ofSession,
    type: z.literal('end'),
    status: z.enum(['done', 'partial']),
    note: Note,
    /** True if the end wasn't reported but concluded from the session's length. */
    inferred: z.optional(z.boolean()),
  }),
  z.object({
    ...written,
    type: z.literal('health_day'),
    date: z.iso.date(),
    sleep_min: amount,
    steps: amount,
    workout_min: amount,
    mindful_min: amount,
  }),
])

export type LogRecord = z.infer<typeof LogRecord>
export type EndRecord = Extract<LogRecord, { type: 'end' }>
export type HealthRecord = Extract<LogRecord, { type: 'health_day' }>

export const parseSessionLog = (text: string): LogRecord[] =>
  parseJsonLines(text).flatMap(line => LogRecord.safeParse(line).data ?? [])
