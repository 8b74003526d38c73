/** What a sync must do, from three listings: both sides, and their last agreed state. */
import { amongOrBelow, type Listing, type Side, without } from './listing'
import { conflictName, foldersOf } from './names'

export interface Listings {
  base: Listing
  local: Listing
  remote: Listing
}

export type Plan = Record<'push' | 'pull' | 'deleteRemote' | 'deleteLocal' | 'conflicts', string[]>

export function planSync({ base, local, remote }: Listings): Plan {
  // An empty side was reset (a new computer, a moved folder), so it never deletes files on the other.
  const wasReset = local.size === 0 || remote.size === 0
  const plan: Plan = { push: [], pull: [], deleteRemote: [], deleteLocal: [], conflicts: [] }
  for (const path of diffFiles(local, remote)) {
    const agreed = wasReset ? undefined : base.get(path)?.h
    plan[stepFor(agreed, local.get(path)?.h, remote.get(path)?.h)].push(path)
  }
  return plan
}

/** An edit wins over a deletion. */
function stepFor(agreed?: string, here?: string, there?: string): keyof Plan {
  if (!here) return there === agreed ? 'deleteRemote' : 'pull'
  if (!there) return here === agreed ? 'deleteLocal' : 'push'
  if (there === agreed) return 'push'
  return here === agreed ? 'pull' : 'conflicts'
}

export function diffFiles(local: Listing, remote: Listing): string[] {
  const paths: string[] = []
  for (const [path, { h }] of local) if (remote.get(path)?.h !== h) paths.push(path)
  for (const path of remote.keys()) if (!local.has(path)) paths.push(path)
  return paths.sort()
}

/** The listings without what either side leaves out. */
export function comparable(base: Listing, here: Side, there: Side): Listings {
  if (here.leftOut.length + there.leftOut.length === 0)
    return { base, local: here.files, remote: there.files }
  const isLeftOut = amongOrBelow([...here.leftOut, ...there.leftOut])
  return {
    base: without(base, isLeftOut),
    local: without(here.files, isLeftOut),
    remote: without(there.files, isLeftOut),
  }
}

/** The new agreed state. Files that can't be synced now keep their entry. */
export function nextBase(base: Listing, here: Side, there: Side): Listing {
  const isLeftOut = amongOrBelow([...here.leftOut, ...there.leftOut])
  return new Map([
    ...without(base, path => !isLeftOut(path)),
    ...without(here.files, path => here.files.get(path)?.h !== there.files.get(path)?.h),
  ])
}

/** A free name for the cloud's version of each conflict, by the conflict's path. */
export function nameCloudCopies(
  conflicts: string[],
  taken: Iterable<string>,
  now: Date,
): Map<string, string> {
  const time = now.toISOString().slice(0, 16).replace('T', ' ').replace(':', '')
  const reserved = new Set(taken)
  const copies = new Map<string, string>()
  for (const path of conflicts) {
    let copy = conflictName(path, time)
    for (let number = 2; reserved.has(copy); number++) copy = conflictName(path, `${time} ${number}`)
    reserved.add(copy)
    copies.set(path, copy)
  }
  return copies
}

/**
 * Files are removed only once the new ones are safe, except those whose name a new file needs: a file that became a
 * folder, a folder that became a file, a name that changed only its case.
 */
export function orderRemovals(removals: string[], arriving: string[]): { first: string[]; last: string[] } {
  const files = arriving.map(path => path.toLowerCase())
  const isTaken = amongOrBelow(files)
  const folders = new Set(files.flatMap(foldersOf))
  const isInTheWay = (path: string) => isTaken(path.toLowerCase()) || folders.has(path.toLowerCase())
  return { first: removals.filter(isInTheWay), last: removals.filter(path => !isInTheWay(path)) }
}
