/** The cards that a project's members leave for the person. */
import { nativeImage, powerMonitor } from '../../shell'
import { feedFeature } from '../features/feed/feed'
import { isSmokeEnv } from '../lib/application/startup/selfTest'
import { createFeedService, type FeedService } from '../lib/feed/feedService'
import { fetchBytesHttps } from '../lib/feed/images/fetchBytes'
import { createFeedImageLoader } from '../lib/feed/images/imageLoader'
import { createCommandRunner, feedCliOverride } from '../lib/feed/tool/commandRunner'
import type { Areas } from '.'

export type FeedArea = Pick<FeedService, 'cards' | 'setupNew'>

export function assembleFeed(areas: Areas): FeedArea {
  const { account, application, backend, launch, productCli, projects, security, windows } = areas
  const { agentRun, env, home, isPackaged } = launch
  const resolveRoot = projects.safeTaskProjectPathAsync
  const override = feedCliOverride(env, isPackaged)

  const feed = createFeedService({
    home,
    resolveRoot,
    backend,
    runner: createCommandRunner({
      nuvroCli: productCli.nuvroCli,
      runProcessCapture: application.runProcessCapture,
      resolveRoot,
      override,
    }),
    signIn: () => account.getConfigPayloadAsync({ includeCli: false }),
    whoIsIn: account.whoIsIn,
    loadImage: createFeedImageLoader({
      home: override.home ?? home,
      mediaHosts: application.settings.mediaHosts,
      fetchBytes: fetchBytesHttps,
      decode: nativeImage.createFromBuffer,
    }),
    folderTrust: security.folderTrust,
    autoStartAllowed: !agentRun && !isSmokeEnv(env),
    logTelemetry: launch.telemetry.logTelemetry,
  })
  feedFeature({ bridge: security.bridge, isTrustedSender: security.isTrustedSender, feed })

  windows.accompany({
    opened: window => window.on('focus', () => feed.windowFocused(window.webContents.id)),
    closed: feed.windowClosed,
  })
  feed.startHeartbeat(powerMonitor)
  application.runningWork.listWith(feed.workIn)
  application.runningWork.enter('feedHeartbeat', { end: feed.stopHeartbeat })
  return feed
}
