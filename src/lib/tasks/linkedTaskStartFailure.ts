import { recordOf, textOf } from '../base/json/fields'
import { jsonOf } from '../base/json/json'

const CODES = ['already_claimed', 'already_done', 'not_found', 'invalid_state', 'spawn_error']

/** One of a few fixed words, for the telemetry log: the tool's own output may hold titles and paths. */
export function linkedTaskStartFailureReason(reason: unknown): string {
  const text = String(reason ?? '')
  const json = jsonOf(text)
  const code = json === undefined ? text : textOf(recordOf(json).reason)
  if (CODES.includes(code)) return code
  if (/timeout|timed out/i.test(text)) return 'timeout'
  return /ENOENT|spawn/i.test(text) ? 'spawn_error' : 'unparsed_output'
}
