/**
 * One feed over two sources: a local project, through the product's tool, and a business computer, through the backend.
 * This file only joins the parts.
 */
import type { Project } from '../../types'
import type { RunningThing } from '../application/requests/runningWork'
import type { BackendClient } from '../backend/backendClient'
import type { LogTelemetry } from '../telemetry/logTelemetry'
import { answered, failed } from './answers'
import { createBackendCall, createFeedRoute, type SignIn } from './business/backendCall'
import { createCloudFeed } from './business/cloudFeed'
import { createCardActions } from './cardActions'
import { createCards } from './cards'
import { createEventsLog } from './eventsLog'
import { createFolderWatch } from './folderWatch'
import { createHeartbeat, type Heartbeat } from './heartbeat'
import type { FeedImageLoader } from './images/imageLoader'
import { createCloudOpening, readLocalOpening } from './opening/readers'
import type { Operation } from './operation'
import { createSettings } from './settings'
import { createFeedSetup } from './setup'
import { localSource } from './source'
import { createAnswerStreams } from './streams/answerStreams'
import { createPingRounds } from './streams/pingRounds'
import { createTeam, type FeedTrust, hasTeam } from './team'
import type { CommandRunner, ResolveRoot } from './tool/commandRunner'
import { createFeedTool } from './tool/feedTool'

export interface FeedServiceNeeds {
  home: string
  runner: CommandRunner
  resolveRoot: ResolveRoot
  signIn: SignIn
  /** The signed-in person, as `accountOwner` names them. */
  whoIsIn: () => Promise<string>
  backend: Pick<BackendClient, 'apiJson' | 'workspacePickerJson'>
  loadImage: FeedImageLoader
  autoStartAllowed: boolean
  folderTrust: FeedTrust
  logTelemetry: LogTelemetry
  now?: () => number
  /** The wait before a busy tool is asked again. */
  sleep?: (ms: number) => Promise<unknown>
  setupTimeoutMs?: number
}

export type FeedService = ReturnType<typeof createFeedService>

export function createFeedService(needs: FeedServiceNeeds) {
  const { resolveRoot, signIn, backend, loadImage, autoStartAllowed, folderTrust } = needs
  const { logTelemetry, now = Date.now } = needs
  async function mayTeamWork(projectPath: string): Promise<boolean> {
    const root = await resolveRoot(projectPath)
    return !root || folderTrust.mayTeamWork(root)
  }
  const tool = createFeedTool({ ...needs.runner, mayTeamWork, now, sleep: needs.sleep })
  const shared = {
    tool,
    remote: createFeedRoute(createBackendCall(signIn, backend.apiJson)),
    element: createCloudFeed(signIn, backend.apiJson),
    whoIsIn: needs.whoIsIn,
    now,
    logTelemetry,
  }

  const heartbeat: Heartbeat = createHeartbeat(source => team.ping(source, { reason: 'heartbeat' }))
  const setupFlow = createFeedSetup({
    tool,
    resolveRoot,
    folderTrust,
    now,
    logTelemetry,
    timeoutMs: needs.setupTimeoutMs,
  })
  const team = createTeam(shared, {
    ...{ heartbeat, setupFlow, resolveRoot, autoStartAllowed, folderTrust },
    mayTeamWork,
  })
  const actions = createCardActions(shared, heartbeat)
  const { cancelOfWindow, ...answerStreams } = createAnswerStreams(tool, actions.send)
  const watches = createFolderWatch({ resolveRoot, folderSoon: setupFlow.folderSoon, logTelemetry })
  const cloudOpening = createCloudOpening({ signIn, backend, now })

  const opening: Operation = async (source, { warm }) => {
    if (source.kind === 'cloud')
      return answered({ line: await cloudOpening(source.businessId, warm === true) })
    const root = warm === true ? null : await resolveRoot(source.projectPath)
    return answered({ line: await readLocalOpening(root, now()).catch(() => null) })
  }

  const { stopRound, isRoundOpen, ...pingRounds } = createPingRounds(shared, {
    heartbeat,
    plainPing: team.ping,
    mayBegin: team.mayBegin,
    outOfMoney: team.outOfMoney,
  })
  /** A running round would write its cards into the empty feed. */
  const clear: Operation = async (source, asked) => {
    if (asked.confirmed === true) await stopRound(source)
    return actions.clear(source, asked)
  }

  const image: Operation = async (source, { ref }) => {
    const url = await loadImage(ref, source.kind === 'local' ? await resolveRoot(source.projectPath) : null)
    return url ? answered({ url }) : failed(404)
  }

  return {
    ...createCards(shared, projectPath => resolveRoot(projectPath).then(hasTeam)),
    ...actions,
    ...createSettings(shared),
    ...team,
    ...answerStreams,
    ...pingRounds,
    clear,
    ...watches,
    /** A window watches a feed from the moment at which the person opens it. */
    watch(...[windowId, source, onChanged]: Parameters<typeof watches.watch>) {
      heartbeat.noteLook(source)
      return watches.watch(windowId, source, onChanged)
    },
    events: createEventsLog(shared, needs.home, heartbeat.noteLook),
    opening,
    image,
    startHeartbeat: heartbeat.start,
    stopHeartbeat: heartbeat.stop,

    /** The questions to the team of a project that is being removed. */
    workIn(project?: Project): RunningThing[] {
      const source = project?.path ? localSource(project.path) : undefined
      if (!source || !(heartbeat.asksAgain(source) || isRoundOpen(source))) return []
      const end = () => {
        heartbeat.forget(source)
        return stopRound(source)
      }
      return [{ what: 'Element’s questions to the team', end }]
    },

    /** The feed may have stayed open while the person was away. */
    windowFocused(windowId: number): void {
      const source = watches.openIn(windowId)
      if (source) heartbeat.noteLook(source)
    },

    /** Its ping round goes on: the cards are for the feed, whoever reads it. */
    windowClosed(windowId: number): void {
      watches.unwatch(windowId)
      cancelOfWindow(windowId)
    },
  }
}
