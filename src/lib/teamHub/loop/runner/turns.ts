/**
 * When the loop last tried each thing. What has waited longest comes first, so everything that is due gets its turn,
 * however little a pass does and whatever can't be done now.
 */
import { join } from 'node:path'
import { numberOf, recordOf } from '../../../base/json/fields'
import { sortedBy } from '../../../base/lists'
import { readJsonStrict, writeJsonAtomic } from '../../../projects/ownFiles'

/** Milliseconds since the epoch, by an action's `executionId`. */
export type Turns = ReadonlyMap<string, number>

/** More than a project has to do at a time. Whoever falls out is first again. */
const MOST_KEPT = 200

const turnsPath = (projectPath: string) => join(projectPath, '.nuvro/state/team-hub-loop-turns.json')

/** Those that were never tried, then the one whose turn was longest ago. Where turns tie, the order stays. */
export const longestWaitingFirst = <Action extends { executionId: string }>(
  actions: readonly Action[],
  turns: Turns,
): Action[] => sortedBy(actions, ({ executionId }) => turns.get(executionId) ?? 0)

/** A file that can't be read costs only the order. */
export async function readTurns(projectPath: string): Promise<Map<string, number>> {
  const read = await readJsonStrict(turnsPath(projectPath))
  return new Map(Object.entries(recordOf(read.ok && read.json)).map(([id, at]) => [id, numberOf(at) ?? 0]))
}

/** Noted before the work, so that what hangs or breaks a pass isn't first in the next one too. */
export async function takeTurn(
  projectPath: string,
  turns: Map<string, number>,
  { executionId }: { executionId: string },
): Promise<void> {
  turns.set(executionId, Date.now())
  const newest = sortedBy([...turns], ([, at]) => at).slice(-MOST_KEPT)
  // Without it, only the order is lost.
  await writeJsonAtomic(turnsPath(projectPath), Object.fromEntries(newest)).catch(() => {})
}
