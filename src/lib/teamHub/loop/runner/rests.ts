/**
 * A mission that fails may cost as much as one that works, and a subscription has no limit to end that. So it rests
 * longer after each failure, as members who keep working do. In a pass that the person asks for, none rests.
 */
import { join } from 'node:path'
import { MINUTE_MS } from '../../../base/durations'
import { numberOf, recordOf, textOf, textOrNull } from '../../../base/json/fields'
import { sortedBy } from '../../../base/lists'
import { restMinutes } from '../../../memberRuns/alwaysOn/policy'
import { readJsonStrict, writeJsonAtomic } from '../../../projects/ownFiles'

/** Failed turns in a row, and the end of the last one in milliseconds since the epoch. */
export interface FailedTurns {
  count: number
  endedAt: number
  /** The last error. Each pass reports it while the mission rests. */
  error?: string
  errorCode?: string | null
}

/** By the text of the goal line. */
export type Rests = Map<string, FailedTurns>

const USUAL_INTERVAL_MINUTES = 15
const MOST_KEPT = 200

const restsPath = (projectPath: string) => join(projectPath, '.nuvro/state/team-hub-loop-rests.json')

/** Empty if the file can't be read: no mission rests then. */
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

/** Null when the mission may run. A future time was noted by a clock that was ahead. */
export function restsUntil(turns: FailedTurns | undefined, now: number): number | null {
  if (!turns || turns.endedAt > now) return null
  const until = turns.endedAt + restMinutes(turns.count, USUAL_INTERVAL_MINUTES) * MINUTE_MS
  return until > now ? until : null
}

/** The resting goals, with the end of their rest in milliseconds since the epoch. */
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
  // If it fails, the next turn may come too early.
  await writeJsonAtomic(restsPath(projectPath), Object.fromEntries(newest)).catch(() => {})
}
