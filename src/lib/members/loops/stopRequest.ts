import { pathExistsAsync } from '../../base/files/fileProbes'
import { memberLoopFilePath } from '../../memberRuns/loopFiles'
import { rm } from '../../projects/ownFiles'

const stopFile = (root: string, slug: string) => memberLoopFilePath(root, slug, 'stop')

export const isPutToSleep = (root: string, slug: string): Promise<boolean> =>
  pathExistsAsync(stopFile(root, slug))

/** A stop holds every worker of the member, also after a restart. Only the person's own start lifts it. */
export const clearMemberStopRequest = (root: string, slug: string): Promise<void> =>
  rm(stopFile(root, slug), { force: true })
