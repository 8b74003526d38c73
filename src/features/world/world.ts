import type { MainBridge } from '../../../bridge/main'
import { refuse } from '../../lib/base/answers'
import { demand } from '../../lib/base/errors'
import { recordOf } from '../../lib/base/json/fields'
import type { PageMessage } from '../../lib/security/pages'
import { createWorldLiveReader, readWorldReplay, type WorldLiveNeeds } from '../../lib/world/readers/activity'
import {
  readWorldFeatureContext,
  readWorldFeatureFolders,
  readWorldFeatures,
} from '../../lib/world/readers/features'
import { readWorldMemberProfile, readWorldRoster } from '../../lib/world/readers/roster'
import {
  createWorldVillagesReader,
  readWorldTown,
  TOWN_UNREACHABLE,
  type TownNeeds,
} from '../../lib/world/readers/villages'
import { readWorldWork, readWorldWorkDetail } from '../../lib/world/readers/work'
import { createWorldGuard, type WorldGuardNeeds } from '../../lib/world/scope'
import { createWorldTalks, TALK_FAILED, type WorldTalksNeeds } from '../../lib/world/talk/talks'
import type { Outcome, WorldCampaign } from '../../types'

export interface WorldNeeds {
  bridge: MainBridge
  scope: WorldGuardNeeds
  live: WorldLiveNeeds
  town: TownNeeds
  talk: Omit<WorldTalksNeeds, 'guard' | 'send'>
  projectCampaigns(folder: string): Promise<Outcome<{ campaigns: WorldCampaign[] }>>
}

export function worldFeature({ bridge, scope, live, town, talk, projectCampaigns }: WorldNeeds) {
  const { isTrustedSender, readFreshProjects, resolveProjectDirectory } = scope
  const guard = createWorldGuard(scope)
  const readLive = createWorldLiveReader(live)

  async function readCampaigns(folder: string) {
    const answer = await projectCampaigns(folder)
    demand(answer.ok, 'The campaigns could not be listed.')
    return answer
  }

  const inVillage = guard.createWorldRosterHandler
  bridge.handle('worldLocalRoster', inVillage(readWorldRoster, 'Local team unavailable'))
  bridge.handle(
    'worldLocalMemberProfile',
    inVillage(readWorldMemberProfile, 'Local member profile unavailable'),
  )
  bridge.handle('worldLocalLive', inVillage(readLive, 'Local live work unavailable'))
  bridge.handle('worldLocalReplay', inVillage(readWorldReplay, 'Replay unavailable'))
  bridge.handle('worldLocalWork', inVillage(readWorldWork, 'Local project work unavailable'))
  bridge.handle('worldLocalWorkDetail', inVillage(readWorldWorkDetail, 'Recorded task proof unavailable'))
  bridge.handle('worldLocalCampaigns', inVillage(readCampaigns, 'Campaigns unavailable'))
  bridge.handle('worldLocalFeatures', inVillage(readWorldFeatures, 'Local feature places unavailable'))
  bridge.handle(
    'worldLocalFeatureContext',
    inVillage(readWorldFeatureContext, 'Local feature context unavailable'),
  )
  bridge.handle('worldFeatureFolders', inVillage(readWorldFeatureFolders, 'Feature folders unavailable'))

  /** The map shows all projects, so it only checks that the page is ours, before and after reading. */
  function onMap<Answer>(read: () => Promise<Answer>, unavailable: string) {
    return async (_payload: unknown, message: PageMessage) => {
      const answer = isTrustedSender(message) && (await read().catch(() => null))
      return answer && isTrustedSender(message) ? answer : refuse(unavailable)
    }
  }
  const readWorldVillages = createWorldVillagesReader({
    readFreshProjects,
    resolveProjectDirectory,
    readLive,
  })
  bridge.handle('worldVillages', onMap(readWorldVillages, 'Your world is unavailable'))
  bridge.handle(
    'worldTown',
    onMap(() => readWorldTown(town), TOWN_UNREACHABLE),
  )

  const talks = createWorldTalks({
    ...talk,
    guard,
    send: (page, event) => bridge.push(page, 'onWorldTalkEvent', event),
  })
  bridge.handle('worldTalkStart', (payload, message) =>
    isTrustedSender(message) ? talks.start(payload, message) : refuse(TALK_FAILED),
  )
  bridge.handle(
    'worldTalkCancel',
    (payload, message) =>
      isTrustedSender(message) && talks.cancel(message.sender.id, recordOf(payload).requestId),
  )
  return { windowClosed: talks.windowClosed }
}
