/** A stop holds every worker of the member, also after a restart. Only the person's own start lifts it. */
import { lstatSync } from 'node:fs'
import { memberLoopFilePath } from '../../memberRuns/loopFiles'
import { rmSync } from '../../projects/ownFiles'

const stopFile = (root: string, slug: string) => memberLoopFilePath(root, slug, 'stop')

/** When the member was last put to sleep. Undefined while nothing holds it. Never fails: the whole roster asks. */
export function stoppedAt(root: string, slug: string): number | undefined {
  try {
    return lstatSync(stopFile(root, slug), { throwIfNoEntry: false })?.mtimeMs
  } catch {
    return undefined
  }
}

export const clearMemberStopRequest = (root: string, slug: string): void =>
  rmSync(stopFile(root, slug), { force: true })
