/**
 * Who the members of a project are: read from its folder, with what each is doing, or asked of the backend. The area of
 * the members brings the readers of its own files.
 */
import { join } from 'node:path'
import type {
  ProjectMemberAlwaysOnState,
  ProjectMemberLoopStatus,
  ProjectMemberTuskelEvent,
  ProjectTeamMember,
} from '../../types'
import type { GetConfigPayload } from '../account/configuration'
import type { BackendClient } from '../backend/backendClient'
import { type Fields, recordOf } from '../base/json/fields'
import { taskProjectionPath } from '../tasks/projection/taskProjection'
import { readProjectJson } from './projectJson'

type EventsByMember = Map<string, ProjectMemberTuskelEvent>
/** Each member's latest. */
type FinishedTasks = Map<unknown, Fields>

export interface MemberReaders {
  readLatestTuskelMemberEvents(feedPath: string): Promise<EventsByMember>
  memberDashboardTasks(tasks: unknown): FinishedTasks
  projectMemberLoopStatus(
    projectPath: string,
    slug: string,
    events: EventsByMember,
    finished: FinishedTasks,
  ): Promise<ProjectMemberLoopStatus | null>
  projectMemberAlwaysOnStatus(projectPath: string, slug: string): Promise<ProjectMemberAlwaysOnState | null>
  readLocalProjectTeam(
    projectPath: string,
    suppliers: {
      loopStatusForSlug: (slug: string) => Promise<ProjectMemberLoopStatus | null>
      alwaysOnForSlug: (slug: string) => Promise<ProjectMemberAlwaysOnState | null>
    },
  ): Promise<ProjectTeamMember[]>
  getProjectMemberScope(
    projectPath: string,
  ): Promise<{ scope: 'personal' | 'business' | 'app'; scopeId: string }>
  mapBackendMembersPayload(answer: unknown): ProjectTeamMember[]
}

export interface ProjectTeamNeeds {
  readers: MemberReaders
  getConfigPayloadAsync: GetConfigPayload
  apiJsonCached: BackendClient['apiJsonCached']
}

export function createProjectTeam(needs: ProjectTeamNeeds) {
  const { readers, getConfigPayloadAsync, apiJsonCached } = needs

  return {
    async listLocalProjectTeam(projectPath: string): Promise<ProjectTeamMember[]> {
      const feed = join(projectPath, '.nuvro/state/tuskel-feed.jsonl')
      const [events, stored] = await Promise.all([
        readers.readLatestTuskelMemberEvents(feed),
        readProjectJson(projectPath, taskProjectionPath(projectPath)),
      ])
      const finished = readers.memberDashboardTasks(recordOf(stored).tasks)
      return readers.readLocalProjectTeam(projectPath, {
        loopStatusForSlug: slug => readers.projectMemberLoopStatus(projectPath, slug, events, finished),
        alwaysOnForSlug: slug => readers.projectMemberAlwaysOnStatus(projectPath, slug),
      })
    },

    /** Fails when the backend does; the members in the folder are then the ones to show. */
    async listBackendProjectTeam(projectPath: string): Promise<{ team: ProjectTeamMember[]; error: string }> {
      const { authToken: token, backendUrl } = await getConfigPayloadAsync({ includeCli: false })
      if (!token || !backendUrl) return { team: [], error: 'signed out' }
      const { scope, scopeId } = await readers.getProjectMemberScope(projectPath)
      const query = new URLSearchParams({ scope, ...(scopeId && { scope_id: scopeId }) })
      // The list is opened again and again; the backend is asked once in that time.
      const answer = await apiJsonCached(
        backendUrl,
        `/api/members?${query}`,
        { token, timeoutMs: 2500 },
        { ttlMs: 20_000 },
      )
      return { team: readers.mapBackendMembersPayload(answer), error: '' }
    },
  }
}
