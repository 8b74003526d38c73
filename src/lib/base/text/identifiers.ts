/** Ids that come from a page and end up in a file name or on a command line. */
import { trimmedTextOf } from '../json/fields'

/** An id that is safe as a part of a file name, cut to `longest` characters; empty when it isn't safe. */
export function safeIdentifier(value: unknown, longest = 120): string {
  const id = trimmedTextOf(value)
  return /^[a-z\d][\w.-]*$/i.test(id) ? id.slice(0, longest) : ''
}

export type TaskCommandId = { ok: true; id: string } | { ok: false; error: string }

/** A task id as an argument of the command-line tool: with a hyphen in front it would be read as an option. */
export function safeTaskCommandId(value: unknown): TaskCommandId {
  const id = String(value ?? '').trim()
  if (!id) return { ok: false, error: 'task id required' }
  if (!/^[a-z\d][\w.:-]{0,95}$/i.test(id)) return { ok: false, error: 'invalid task id' }
  return { ok: true, id }
}

export const isUuid = (value: unknown): value is string =>
  typeof value === 'string' && /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i.test(value)
