/** A window that asks about a feed, and everything behind it: real files, and the stand-ins of tool and backend. */
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { feedFeature } from '../../src/features/feed/feed'
import { createFeedService, type FeedServiceNeeds } from '../../src/lib/feed/feedService'
import { createCommandRunner } from '../../src/lib/feed/tool/commandRunner'
import type { FeedCardWire, FeedStreamEvent } from '../../src/types'
import { connectedClient } from '../fakes/backend/connectedClient'
import { FEED_FILE, feedCard } from '../fakes/nuvro/feedFile'
import { writeTree } from './cloudFolders/trees'
import { fakeBridge } from './fakeIpc'
import { nuvroCliAtWork } from './nuvroCliAtWork'
import { temporaryFolder } from './temporaryFolder'
import { trustedFolder } from './trustedFolder'

export interface FeedAtWork extends Partial<FeedServiceNeeds> {
  /** Null for a bare folder: no team and no state. */
  cards?: FeedCardWire[] | null
}

export async function feedAtWork({ cards = [feedCard('c1')], ...needs }: FeedAtWork = {}) {
  const home = temporaryFolder()
  const projectPath = join(home, 'garden')
  const write = (files: Record<string, string>) => writeTree(projectPath, files)
  write({ 'README.md': '' })
  if (cards) write({ 'nuvro/team/ava/MEMBER.md': 'role: Gardener', [FEED_FILE]: JSON.stringify({ cards }) })

  const { bridge, tarquen, page } = fakeBridge()
  const mayStartTeam = needs.folderTrust?.mayTeamWork ?? trustedFolder.mayStartTeam
  const { tool, nuvroCli, runProcessCapture } = nuvroCliAtWork(home, { ...trustedFolder, mayStartTeam })
  const client = await connectedClient()
  const account = { backendUrl: client.url, authToken: client.token, userId: 'ann' }
  const logged: Record<string, unknown>[] = []
  const clock = { now: Date.now() }
  const sleep = vi.fn(async (_ms: number) => {})
  const isTrustedSender = vi.fn(() => true)
  const resolveRoot = async (path: string) => (path === projectPath ? path : null)
  // As when the application is started from an agent's shell.
  const agentPathEnv = () => ({ ...nuvroCli.agentPathEnv(), CLAUDECODE: '1', NUVRO_DISPATCH_DEPTH: '1' })

  const feed = createFeedService({
    home,
    resolveRoot,
    runner: createCommandRunner({
      nuvroCli: { ...nuvroCli, agentPathEnv },
      runProcessCapture,
      resolveRoot,
      override: {},
    }),
    backend: client,
    signIn: async () => ({ ...account }),
    whoIsIn: async () => account.authToken,
    loadImage: async () => null,
    autoStartAllowed: true,
    folderTrust: { mayTeamWork: async () => true, noteHired: async () => {}, trustForTeam: async () => true },
    logTelemetry: (kind, fields) => void logged.push({ kind, ...fields }),
    now: () => clock.now,
    sleep,
    ...needs,
  })
  feedFeature({ bridge, isTrustedSender, feed })
  onTestFinished(() => feed.windowClosed(page.id))
  const heard: FeedStreamEvent[] = []
  tarquen.onFeedTalkEvent(event => heard.push(event))
  tarquen.onFeedPingEvent(event => heard.push(event))

  return {
    tarquen,
    feed,
    page,
    home,
    projectPath,
    source: { kind: 'local', projectPath } as const,
    tool,
    backend: client.backend,
    /** Who is signed in. A test may change it. */
    account,
    clock,
    sleep,
    isTrustedSender,
    write,
    telemetry: (kind: string) => logged.filter(line => line.kind === kind),
    /** The arguments after `nuvro feed` so far, except for the question what the tool can do. */
    commands: () =>
      tool
        .calls()
        .map(({ args }) => args.slice(1).join(' '))
        .filter(line => line !== 'talk --help'),
    heard,
    /** All events of a stream, once it has ended. */
    streamed: (id: string) =>
      vi.waitUntil(
        () => {
          const events = heard.filter(({ streamId }) => streamId === id)
          return /done|error/.exec(events.at(-1)?.kind ?? '')?.index === 0 && events
        },
        { timeout: 10_000 },
      ),
  }
}
