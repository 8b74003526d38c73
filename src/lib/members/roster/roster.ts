/** A project's team as windows list it. The members in its folder win; the backend's stand in where there are none. */
import type { ProjectTeamMember } from '../../../types'
import { messageOf } from '../../base/errors'
import { recordOf } from '../../base/json/fields'
import { createProjectTeam, type ProjectTeamNeeds } from '../../projects/projectTeam'
import type { Page } from '../../security/pages'
import { readLatestTuskelMemberEvents } from '../../teamHub/memberFeed'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { memberDashboardTasks } from '../desk/dashboard'
import type { MembersNeighbours } from '../neighbours'
import { cleanText } from './cleanFields'
import { readLocalProjectTeam } from './localTeam'
import { mapBackendMembersPayload } from './memberRecord'
import { getProjectMemberScope } from './memberScope'

export interface RosterNeeds extends Pick<ProjectTeamNeeds, 'getConfigPayloadAsync' | 'apiJsonCached'> {
  logTelemetry: LogTelemetry
  neighbours: Pick<MembersNeighbours, 'runs' | 'alwaysOn'>
}

export type Roster = ReturnType<typeof createRoster>

export function createRoster({
  getConfigPayloadAsync,
  apiJsonCached,
  logTelemetry,
  neighbours,
}: RosterNeeds) {
  const { listLocalProjectTeam, listBackendProjectTeam } = createProjectTeam({
    getConfigPayloadAsync,
    apiJsonCached,
    readers: {
      readLocalProjectTeam,
      readLatestTuskelMemberEvents,
      memberDashboardTasks,
      getProjectMemberScope,
      mapBackendMembersPayload,
      projectMemberLoopStatus: (...member) => neighbours.runs.projectMemberLoopStatus(...member),
      projectMemberAlwaysOnStatus: (...member) => neighbours.alwaysOn.projectMemberAlwaysOnStatus(...member),
    },
  })

  /** A team that somebody looks at has its timers set and its finished work noticed. Neither keeps it from showing. */
  async function wakeWatchers(root: string, sender?: Page) {
    await neighbours.alwaysOn
      .rearmProjectMemberAlwaysOnLoops(root, sender)
      .catch(error => logTelemetry('member_always_on_rearm_failed', { reason: messageOf(error) }))
    neighbours.runs.ensureMemberTickWatchesForProject(root).catch(() => {})
  }

  return {
    async listProjectTeamForRoot(
      root: string,
      { localOnly, sender }: { localOnly?: boolean; sender?: Page } = {},
    ): Promise<ProjectTeamMember[]> {
      await wakeWatchers(root, sender)
      if (localOnly) return listLocalProjectTeam(root)
      const [backend, local] = await Promise.all([
        listBackendProjectTeam(root).catch(error => ({
          team: [],
          error: backendMemberFallbackReason(error),
        })),
        listLocalProjectTeam(root),
      ])
      if (local.length === 0) return backend.team
      return local.map(member => ({ ...member, fallbackReason: backend.error }))
    },
  }
}

function backendMemberFallbackReason(error: unknown): string {
  const message = cleanText(messageOf(error))
  const status = Number(recordOf(error).statusCode)
  if (!status) return message || 'backend member route unavailable'
  return `/api/members returned ${status}${status !== 404 && message ? `: ${message}` : ''}`
}
