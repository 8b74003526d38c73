import { memberLoopFilePath } from '../../memberRuns/loopFiles'
import { rm } from '../../projects/ownFiles'

/** A stop holds every worker of the member, also after a restart. Only the person's own start lifts it. */
export const clearMemberStopRequest = (root: string, slug: string): Promise<void> =>
  rm(memberLoopFilePath(root, slug, 'stop'), { force: true })
