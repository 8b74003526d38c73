/** What a run of the tool means. The order of the checks matters: a busy tool prints no JSON either. */
import { type Fields, numberOf, recordOf, trimmedTextOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import type { ProcessCapture } from '../../base/process/runProcessCapture'
import { answered, type FeedAnswer, type FeedFailure, failed, NO_PROJECT, NOT_READY } from '../answers'

const NO_SUCH_COMMAND = 2
const BUSY_TEXT = /database (table )?is locked|SQLITE_BUSY/i
const OLD_FEED_TEXT =
  /unknown ((feed|theme|settings|member) )?(sub)?command|usage: nuvro feed|business\.json|bound workspace|not logged in|feed fetch failed/i
const UNKNOWN_COMMAND = /^unknown (feed|theme|settings|member) command/i

export function readLocal(capture: ProcessCapture | null): FeedAnswer {
  if (!capture) return NO_PROJECT
  if (capture.timedOut) return failed(0, 'That took too long. Try again.')
  if (capture.status === NO_SUCH_COMMAND) return NOT_READY
  const printed = parseJsonObject(capture.stdout)
  const output = `${capture.stderr}\n${capture.stdout}`
  if (printed && capture.ok && printed.ok !== false) return answered(printed)
  if (isBusy(printed ?? {}, output)) return { ...failed(503, 'Element is busy. Try again.'), busy: true }
  if (printed) return readRefusal(printed)
  const neverStarted = capture.status === null && !capture.signal
  if (capture.ok || neverStarted || OLD_FEED_TEXT.test(output)) return NOT_READY
  return failed(500, 'Could not read Element. Try again.')
}

/** The JSON object in a text, even among other lines. */
export function parseJsonObject(text: string): Fields | null {
  const value = jsonOf(text) ?? jsonOf(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1))
  return isRecord(value) ? value : null
}

export const errorMessage = ({ error, message }: Fields): string =>
  trimmedTextOf(recordOf(error).message) || trimmedTextOf(error) || trimmedTextOf(message)

/** The tool's own name for a refusal, as a field to spread. */
export function errorCode(printed: Fields): { code?: string } {
  const code = trimmedTextOf(recordOf(printed.error).code) || trimmedTextOf(printed.code)
  return /^[a-z_]{1,40}$/.test(code) ? { code } : {}
}

export const errorStatus = ({ error, status }: Fields) => numberOf(recordOf(error).status) || numberOf(status)

const isBusy = ({ busy, error }: Fields, output: string) =>
  busy === true || recordOf(error).busy === true || BUSY_TEXT.test(output)

function readRefusal(printed: Fields): FeedFailure {
  const message = errorMessage(printed)
  if (!message || UNKNOWN_COMMAND.test(message)) return NOT_READY
  const hasChanged = [printed.code, recordOf(printed.error).code].includes('state_changed')
  return { ...failed(errorStatus(printed) || (hasChanged ? 409 : 400), message), ...errorCode(printed) }
}
