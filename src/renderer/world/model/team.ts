import { createStore } from 'zustand/vanilla'
import { TEAMMATE_SPOTS } from '../../../lib/world/scene/village'
import type { WorldCampaign, WorldMember } from '../../../types'
import { createAttempts, LOADING, type Reading, readWhile, ready, UNAVAILABLE } from './freshness'
import type { Surroundings } from './surroundings'

export const MEMBERS_PER_PAGE = TEAMMATE_SPOTS.length

/** The task of each working member, by slug. */
export type Working = ReadonlyMap<string, string | null>

export interface TeamState {
  roster: Reading<{ members: WorldMember[]; incomplete: boolean }>
  page: number
  working: Working
  /** Members who have worked during this visit. */
  recentlyActive: ReadonlySet<string>
  campaigns: WorldCampaign[]
  selected?: WorldMember
  profile?: Reading<{ description: string }>
  context?: Reading<Record<'soul' | 'mission' | 'goals', string | null>>
}

export const membersOf = ({ roster }: Pick<TeamState, 'roster'>): WorldMember[] =>
  ready(roster)?.members ?? []

export const nameOf = (members: readonly WorldMember[], slug: string): string =>
  members.find(member => member.slug === slug)?.name ?? slug

/** Members of the same name are numbered. */
export function labelOf(member: WorldMember, members: readonly WorldMember[]): string {
  const namesakes = members.filter(({ name }) => name === member.name).map(({ slug }) => slug)
  return namesakes.length > 1
    ? `${member.name} (${namesakes.indexOf(member.slug) + 1} of ${namesakes.length})`
    : member.name
}

export const memberDraftKey = ({ slug }: WorldMember): string => `member:${slug}`

export type Team = ReturnType<typeof createTeam>

export function createTeam(around: Surroundings) {
  const { bridge, projectId, whileShown } = around
  const state = createStore<TeamState>(() => ({
    roster: LOADING,
    page: 0,
    working: new Map(),
    recentlyActive: new Set(),
    campaigns: [],
  }))
  const next = {
    roster: createAttempts(),
    live: createAttempts(),
    campaigns: createAttempts(),
    profile: createAttempts(),
    context: createAttempts(),
  }
  const isSelected = (member: WorldMember) => () => state.getState().selected === member

  function select(selected?: WorldMember): void {
    if (selected === state.getState().selected) return
    state.setState({ selected, profile: undefined, context: undefined })
    around.state.setState({ chatError: '' })
  }

  return {
    state,
    select,

    turnTo(page: number): void {
      select()
      state.setState({ page })
    },

    loadRoster(): Promise<void> {
      select()
      state.setState({ roster: LOADING, page: 0 })
      return readWhile(
        next.roster(whileShown()),
        () => bridge.worldLocalRoster(projectId),
        roster => state.setState({ roster }),
      )
    },

    loadLive: (onAnswer?: (isAvailable: boolean) => void) =>
      readWhile(
        next.live(whileShown()),
        () => bridge.worldLocalLive(projectId),
        live => {
          const working = new Map(ready(live)?.working.map(({ slug, workingOn }) => [slug, workingOn]))
          state.setState(({ recentlyActive }) => ({
            working,
            recentlyActive: new Set([...recentlyActive, ...working.keys()]),
          }))
          onAnswer?.(ready(live) !== undefined)
        },
      ),

    loadCampaigns: () =>
      readWhile(
        next.campaigns(whileShown()),
        () => bridge.worldLocalCampaigns(projectId),
        halls => state.setState(({ campaigns }) => ({ campaigns: ready(halls)?.campaigns ?? campaigns })),
      ),

    readProfile(member: WorldMember): Promise<void> {
      state.setState({ profile: LOADING })
      return readWhile(
        next.profile(whileShown(isSelected(member))),
        () => bridge.worldLocalMemberProfile(projectId, member),
        profile => state.setState({ profile }),
      )
    },

    readContext(member: WorldMember): Promise<void> {
      state.setState({ context: LOADING })
      return readWhile(
        next.context(whileShown(isSelected(member))),
        () => bridge.worldLocalMemberProfile(projectId, member, true),
        profile => {
          const texts = ready(profile)?.context
          state.setState({ context: texts ? { status: 'ready', ...texts } : UNAVAILABLE })
        },
      )
    },

    open: (member: WorldMember) => around.openChat(member, {}),

    openWithRequest(member: WorldMember): Promise<void> {
      const text = around.draftOf(memberDraftKey(member))
      const origin = { kind: 'member', key: member.slug, text } as const
      return around.openChat(member, {
        holds: isSelected(member),
        request: { kind: 'request', text, origin },
      })
    },
  }
}
