/** What the orb's home stage knows of a project. */
import { powerMonitor } from '../../../shell'
import { homeStageFeature } from '../../features/orb/homeStage'
import { localSource } from '../../lib/feed/source'
import { createOrbFeedGlance } from '../../lib/orb/feedGlance'
import type { Areas } from '..'

const AWAY_AFTER_SECONDS = 120

export function assembleOrb({ feed, launch, projects, security, threads, windows }: Areas): void {
  homeStageFeature({
    bridge: security.bridge,
    isTrustedSender: security.isTrustedSender,
    safeProjectPathAsync: projects.safeProjectPathAsync,
    threads,
    orbFeedGlance: createOrbFeedGlance({
      readCards: projectPath => feed.cards(localSource(projectPath), {}),
    }),
    async isPersonPresent(message) {
      const window = windows.windowOf(message)
      if (!window?.isVisible() || window.isMinimized()) return false
      return (await powerMonitor.getSystemIdleTime()) < AWAY_AFTER_SECONDS
    },
    logTelemetry: launch.telemetry.logTelemetry,
  })
}
