import type {
  OrbContext,
  OrbLoopFeed,
  Outcome,
  Result,
  WorldCampaign,
  WorldFeature,
  WorldFeatureSection,
  WorldMember,
  WorldReplayRun,
  WorldTalkEvent,
  WorldTownShop,
  WorldVillage,
  WorldWorkProjection,
} from '../../src/types'
import { bareEvent, bareRequest, event, request } from '../kinds'

/** The orb on a project's home stage, and the world in which projects are villages. */
export const world = {
  getOrbContext: request<{ projectPath: string; projectId?: string | null }, OrbContext>()
    .on('tarquen:orb-context')
    .args('projectPath', 'projectId'),
  getOrbFeedGlance: request<
    { projectPath: string; kind?: string },
    { ok: boolean } & Record<string, unknown>
  >().on('tarquen:orb-feed-glance'),
  getOrbLoopFeed: request<{ projectPath: string }, OrbLoopFeed>()
    .on('tarquen:orb-loop-feed')
    .args('projectPath'),
  recordOrbChoice: request<
    { projectPath: string; label: string; source: 'tap' | 'key' | 'text'; index?: number },
    Result<{ line?: string }>
  >().on('tarquen:orb-choose'),
  desktopOrbCloud: request<
    Record<string, unknown>,
    { ok: boolean; error?: string } & Record<string, unknown>
  >(),

  // The orb's own view, drawn over its tab.
  orbOpen: request<
    { projectPath: string | null },
    Result<{ reused?: boolean; reason?: string; line?: string; installCommand?: string }>
  >().from((projectPath?: string | null) => ({
    projectPath: typeof projectPath === 'string' ? projectPath : null,
  })),
  orbSetBounds: request<{ x: number; y: number; width: number; height: number }, { ok: boolean }>(),
  orbSetVisible: request<{ visible: boolean }, { ok: boolean }>().from((visible: boolean) => ({
    visible: visible === true,
  })),
  onOrbOpenRequest: bareEvent().held(),

  // A conversation with a teammate. Its pieces arrive as events with the `requestId`.
  worldTalkStart: request<
    { requestId: string; conversationId: string; projectId: string; member: WorldMember; message: string },
    Result
  >(),
  worldTalkCancel: request<{ requestId: string }, boolean>().args('requestId'),
  onWorldTalkEvent: event<WorldTalkEvent>(),

  worldTown: bareRequest<Outcome<{ shops: WorldTownShop[] }>>(),
  worldVillages: bareRequest<Outcome<{ villages: WorldVillage[] }>>(),

  // A single village.
  worldLocalRoster: request<
    { projectId: string },
    Outcome<{ members: WorldMember[]; incomplete: boolean }>
  >().args('projectId'),
  worldLocalMemberProfile: request<
    { projectId: string; selection: WorldMember; includeContext: boolean },
    Outcome<{
      description: string
      context?: { soul: string | null; mission: string | null; goals: string | null }
    }>
  >().from((projectId: string, selection: WorldMember, includeContext?: boolean) => ({
    projectId,
    selection,
    includeContext: includeContext === true,
  })),
  worldLocalLive: request<
    { projectId: string },
    Outcome<{
      checkedAt: string
      working: { slug: string; since: string | null; workingOn: string | null }[]
    }>
  >().args('projectId'),
  worldLocalReplay: request<
    { projectId: string; before?: string },
    Outcome<{
      from: string | null
      to: string | null
      runs: WorldReplayRun[]
      earlier: boolean
      capped?: boolean
    }>
  >().from((projectId: string, before?: string) => ({
    projectId,
    ...(typeof before === 'string' && { before }),
  })),
  worldLocalCampaigns: request<{ projectId: string }, Outcome<{ campaigns: WorldCampaign[] }>>().args(
    'projectId',
  ),
  worldLocalWork: request<{ projectId: string }, Outcome<{ projection: WorldWorkProjection }>>().args(
    'projectId',
  ),
  worldLocalWorkDetail: request<
    {
      projectId: string
      selection: {
        id: string
        version: number | null
        title: string
        status: string
        generatedAt: string
      }
    },
    Outcome<{ proof: string | null; truncated: boolean }>
  >().args('projectId', 'selection'),
  worldFeatureFolders: request<
    { projectId: string },
    Outcome<{ folders: string[]; incomplete: boolean }>
  >().args('projectId'),
  worldLocalFeatures: request<
    { projectId: string },
    Outcome<{
      features: WorldFeature[]
      omitted: boolean
      missing: boolean
      unsafe: boolean
      capped: boolean
    }>
  >().args('projectId'),
  worldLocalFeatureContext: request<
    { projectId: string; selection: WorldFeature },
    Outcome<{
      sections: WorldFeatureSection[]
      incomplete: boolean
    }>
  >().args('projectId', 'selection'),
}
