/** All that the team chat needs to open a project, in one answer of bounded size. */
import type { TeamChatBootSnapshot } from '../../../types'

export const TEAM_CHAT_BOOT_SNAPSHOT_THREAD_LIMIT = 200
export const TEAM_CHAT_BOOT_SNAPSHOT_MEMBER_LIMIT = 100

export const boundTeamChatBootSnapshot = ({
  threads,
  team,
  nuvroSetup,
}: Pick<TeamChatBootSnapshot, 'threads' | 'team' | 'nuvroSetup'>): TeamChatBootSnapshot => ({
  ok: true,
  threads: threads.slice(0, TEAM_CHAT_BOOT_SNAPSHOT_THREAD_LIMIT),
  threadTotal: threads.length,
  threadsTruncated: threads.length > TEAM_CHAT_BOOT_SNAPSHOT_THREAD_LIMIT,
  team: team.slice(0, TEAM_CHAT_BOOT_SNAPSHOT_MEMBER_LIMIT),
  rosterTotal: team.length,
  rosterTruncated: team.length > TEAM_CHAT_BOOT_SNAPSHOT_MEMBER_LIMIT,
  nuvroSetup,
})

/** Has every field of a good one, so that a window reads both alike. */
export const invalidTeamChatBootSnapshot = (status = 'invalid_project'): TeamChatBootSnapshot => ({
  ...boundTeamChatBootSnapshot({ threads: [], team: [], nuvroSetup: null }),
  ok: false,
  status,
})
