/**
 * A mission that fails may cost as much as one that works, and on a subscription no limit ends that. So it rests longer
 * after each failure, as a member who keeps working does. A pass that the person asks for lets none rest.
 */
import { join } from 'node:path'
import { MINUTE_MS } from '../../../base/durations'
import { numberOf, recordOf, textOf, textOrNull } from '../../../base/json/fields'
import { sortedBy } from '../../../base/lists'
import { restMinutes } from '../../../memberRuns/alwaysOn/policy'
import { readJsonStrict, writeJsonAtomic } from '../../../projects/ownFiles'

/** Turns in a row that failed, and the end of the last one in milliseconds since the epoch. */
export interface FailedTurns {
  count: number
  endedAt: number
  /** Why the last one failed. While its mission rests, each pass still tells of it. */
  error?: string
  errorCode?: string | null
}

/** By the line of their goal, as everybody names it. */
export type Rests = Map<string, FailedTurns>

const USUAL_INTERVAL_MINUTES = 15
const MOST_KEPT = 200

const restsPath = (projectPath: string) => join(projectPath, '.nuvro/state/team-hub-loop-rests.json')

/** With a file that can't be read, everything begins anew. */
export async function readRests(projectPath: string): Promise<Rests> {
  const read = await readJsonStrict(restsPath(projectPath))
  return new Map(
    Object.entries(recordOf(read.ok && read.json)).map(([id, turns]) => {
      const { count, endedAt, error, errorCode } = recordOf(turns)
      const failure = textOf(error) && { error: textOf(error), errorCode: textOrNull(errorCode) }
      return [id, { count: numberOf(count) ?? 0, endedAt: numberOf(endedAt) ?? 0, ...failure }]
    }),
  )
}

/** Null when it may run. A time that is still to come was noted by a clock that was ahead. */
export function restsUntil(turns: FailedTurns | undefined, now: number): number | null {
  if (!turns || turns.endedAt > now) return null
  const until = turns.endedAt + restMinutes(turns.count, USUAL_INTERVAL_MINUTES) * MINUTE_MS
  return until > now ? until : null
}

/** Goals that rest now, with the end of their rest in milliseconds since the epoch. */
export async function readRestingGoals(
  projectPath: string,
  now = Date.now(),
): Promise<Record<string, number>> {
  const resting = [...(await readRests(projectPath))].map(([goal, turns]) => [goal, restsUntil(turns, now)])
  return Object.fromEntries(resting.filter(([, until]) => until !== null))
}

export async function noteTurn(
  projectPath: string,
  rests: Rests,
  goalLine: string,
  { ok, error, errorCode }: Pick<FailedTurns, 'error' | 'errorCode'> & { ok?: false },
): Promise<void> {
  const count = ok === false ? (rests.get(goalLine)?.count ?? 0) + 1 : 0
  if (count === 0 && !rests.delete(goalLine)) return
  if (count > 0) rests.set(goalLine, { count, endedAt: Date.now(), error, errorCode })
  const newest = sortedBy([...rests], ([, { endedAt }]) => endedAt).slice(-MOST_KEPT)
  // Without it, the next pass may only begin too early.
  await writeJsonAtomic(restsPath(projectPath), Object.fromEntries(newest)).catch(() => {})
}
