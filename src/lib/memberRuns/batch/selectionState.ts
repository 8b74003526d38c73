/** What the batches of one project share: whose turn it is, who is held out of the rotation, and who is being run. */
import { join } from 'node:path'
import { pathExistsAsync } from '../../base/files/fileProbes'
import { holderHasDied } from '../../base/files/lock'
import { type Fields, recordOf } from '../../base/json/fields'
import { memberProfilePath } from '../../members/memberFiles'
import { readJsonFileAsync, readTextUnlessMissing, withLock, writeJsonAtomic } from '../../projects/ownFiles'

const LOCK_WAIT_MS = 10_000

/** Fields that we don't know are carried through every rewrite. */
export interface SelectionState extends Fields {
  cursor: number
  /** A hold for each member. */
  deferred: Fields
  reservations: Fields
}

const statePath = (root: string) => join(root, '.nuvro/state/member-roster-cursor.json')

export async function readSelectionState(root: string): Promise<SelectionState> {
  const { cursor, deferred, reservations, ...others } = recordOf(await readJsonFileAsync(statePath(root)))
  return {
    cursor: Number.isInteger(cursor) ? Math.max(Number(cursor), 0) : 0,
    deferred: recordOf(deferred),
    reservations: recordOf(reservations),
    ...others,
  }
}

/** A batch may run a part of the team, so only the holds of members that are gone are dropped. */
export async function writeSelectionState(
  root: string,
  state: SelectionState,
  roster?: string[],
  picked: string[] = [],
): Promise<void> {
  if (roster) {
    for (const member of Object.keys(state.deferred))
      if (!roster.includes(member) && !(await pathExistsAsync(memberProfilePath(root, member))))
        delete state.deferred[member]
    Object.assign(state, { roster_size: roster.length, last_picked: picked })
  }
  await writeJsonAtomic(statePath(root), state)
}

/** For one short change of the state as it is now, never while a member runs. */
export async function withSelectionLock<Value>(
  root: string,
  change: (state: SelectionState) => Promise<Value>,
): Promise<Value> {
  const path = `${statePath(root)}.lock`
  const options = { isStale: holderHasDied, waitMs: LOCK_WAIT_MS, retryMs: 5 }
  const locked = await withLock(path, options, async () => {
    // What can't be read now isn't empty: the change would drop every hold.
    await readTextUnlessMissing(statePath(root))
    return change(await readSelectionState(root))
  })
  if (!locked.acquired) throw new Error(`member selection state is locked: ${path}`)
  return locked.value
}
