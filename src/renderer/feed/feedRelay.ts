import { createFeedGlances } from '../../lib/feed/relay/feedGlance'
import { createFeedSnapshotRelay } from '../../lib/feed/relay/feedSnapshotRelay'
import { isOffered } from '../frame/launchers/offeredViews'
import { perWindow } from '../frame/workbench/perWindow'
import type { Workbench } from '../frame/workbench/workbench'

/** Lets the rest of a window see what the feed shows, and send it commands. */
export const feedRelayOf = perWindow(({ bridge }) => ({
  ...createFeedSnapshotRelay(),
  ...createFeedGlances(project => bridge.getOrbFeedGlance(project)),
}))

/** What `runFeedIntent` needs, or nothing in a window that doesn't offer the feed. */
export function feedInCommands(workbench: Workbench, projectId: string) {
  if (!isOffered(workbench.slots, 'feed')) return undefined
  const { sendFeedCommand, readFeedSnapshot, glances } = feedRelayOf(workbench)
  return {
    open: () => workbench.navigation.go({ mainView: 'feed', projectId }),
    send: sendFeedCommand,
    snapshot: readFeedSnapshot(projectId),
    glance: glances.getState()[workbench.projects.find(projectId)?.path ?? ''],
  }
}
