/**
 * When the loop last tried each action. The longest waiting comes first, so everything that is due gets its turn, however
 * little a pass does and whatever can't be done now.
 */
import { join } from 'node:path'
import { numberOf, recordOf } from '../../../base/json/fields'
import { sortedBy } from '../../../base/lists'
import { readJsonStrict, writeJsonAtomic } from '../../../projects/ownFiles'

/** Milliseconds since the epoch, by an action's `executionId`. */
export type Turns = ReadonlyMap<string, number>

/** More than a project has to do at a time. Dropped actions are first again. */
const MOST_KEPT = 200

const turnsPath = (projectPath: string) => join(projectPath, '.nuvro/state/team-hub-loop-turns.json')

/** Actions never tried come first, then the longest waiting. Where turns tie, the order stays. */
export const longestWaitingFirst = <Action extends { executionId: string }>(
  actions: readonly Action[],
  turns: Turns,
): Action[] => sortedBy(actions, ({ executionId }) => turns.get(executionId) ?? 0)

/** An unreadable file costs only the order. */
export async function readTurns(projectPath: string): Promise<Map<string, number>> {
  const read = await readJsonStrict(turnsPath(projectPath))
  return new Map(Object.entries(recordOf(read.ok && read.json)).map(([id, at]) => [id, numberOf(at) ?? 0]))
}

/** Noted before the work, so that an action that breaks a pass isn't first in the next one. */
export async function takeTurn(
  projectPath: string,
  turns: Map<string, number>,
  { executionId }: { executionId: string },
): Promise<void> {
  turns.set(executionId, Date.now())
  const newest = sortedBy([...turns], ([, at]) => at).slice(-MOST_KEPT)
  // If it fails, the order is lost.
  await writeJsonAtomic(turnsPath(projectPath), Object.fromEntries(newest)).catch(() => {})
}
