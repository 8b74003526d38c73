/** The forms in which the feed answers. A status means what it means on the web; 0 is no connection, or a time-out. */
import type { FeedIpcResult } from '../../types'
import { statusOfError } from '../backend/apiCallTelemetry'
import { messageOf } from '../base/errors'
import type { Fields } from '../base/json/fields'
import { TEAM_NOT_TRUSTED } from '../security/folderTrust/folderTrust'

export const FEED_VERSION = 'nuvro.feed.v1'

export type FeedAnswer<Data = Fields> = { ok: true; data: Data } | FeedFailure

export interface FeedFailure extends Omit<FeedIpcResult, 'data'> {
  ok: false
  status: number
  message: string
}

export const answered = <Data>(data: Data) => ({ ok: true as const, data })

export const failed = (status: number, message = ''): FeedFailure => ({ ok: false, status, message })

/** The tool lacks the command, or the backend the route. The window shows a calm line instead of an error. */
export const NOT_READY: FeedFailure = { ...failed(404), unavailable: true }
export const NO_PROJECT = failed(400, 'Open a project first.')
export const NOT_TRUSTED = failed(403, TEAM_NOT_TRUSTED)
export const NO_WORDS = failed(400, 'Write a few words first.')
export const NO_MESSAGE = failed(400, 'Write a message first.')
export const SIGNED_OUT = failed(401, 'Sign in to see this.')
export const DID_NOT_WORK = failed(0, 'That did not work. Try again.')

export const tooLong = (what: 'post' | 'comment', limit: number) =>
  failed(400, `Keep a ${what} under ${limit} characters.`)

export const statusOf = (answer: FeedAnswer<unknown>) => (answer.ok ? 200 : answer.status)

export function backendFailure(error: unknown): FeedFailure {
  const status = statusOfError(error)
  if ([404, 405, 501].includes(status)) return NOT_READY
  if (status === 401) return SIGNED_OUT
  if (status === 0) return failed(0, 'Could not reach Nuvro. Check your connection.')
  return failed(status, messageOf(error, DID_NOT_WORK.message))
}
