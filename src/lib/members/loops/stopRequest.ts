/** A stop holds every worker of the member, also after a restart. Only the person's own start lifts it. */
import { lstatSync } from 'node:fs'
import { memberLoopFilePath } from '../../memberRuns/loopFiles'
import { rmSync } from '../../projects/ownFiles'

const stopFile = (root: string, slug: string) => memberLoopFilePath(root, slug, 'stop')

/** When the member was last put to sleep. Undefined while nothing holds it. */
export const stoppedAt = (root: string, slug: string): number | undefined =>
  lstatSync(stopFile(root, slug), { throwIfNoEntry: false })?.mtimeMs

export const clearMemberStopRequest = (root: string, slug: string): void =>
  rmSync(stopFile(root, slug), { force: true })
