import { type Fields, listOf, recordOf, textOf } from '../../base/json/fields'

/** The tool's runner may end well although the mission's last tick didn't. Null for a run that did its work. */
export function missionFailure({ ok, ticks }: Fields): string | null {
  const tick = recordOf(listOf(ticks).at(-1))
  const hasFailed = ok === false || tick.ok === false || tick.status === 'errored' || tick.status === 'failed'
  return hasFailed ? textOf(tick.reason) || 'mission returned a failed result' : null
}
