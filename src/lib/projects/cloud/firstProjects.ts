/** Three ways to a project for a person who has none: their business's workspace, a personal one, or one to talk in. */
import type { CloudWorkspace, Project } from '../../../types'
import type { GetConfigPayload, MainConfig } from '../../account/configuration'
import { messageOf } from '../../base/errors'
import { capitalizeLabel } from '../../base/text/capitalizeLabel'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import type { ThreadStore } from '../../threads/threadStore'
import type { ProjectList } from '../projectList'
import { createCloudProjectFromWorkspace, createPersonalCloudProject } from '../projectRows'
import type { CloudWorkspaces } from './cloudWorkspaces'

const WELCOME_CHAT = 'start_here'

/** Among several workspaces, a lower score leaves the choice to the person. */
const CLEAR_CHOICE = 80

export interface FirstProjectsNeeds {
  logTelemetry: LogTelemetry
  getConfigPayloadAsync: GetConfigPayload
  projects: Pick<ProjectList, 'listProjects' | 'writeProjects'>
  workspaces: Pick<CloudWorkspaces, 'refresh' | 'readCloudWorkspacesCacheAsync'>
  updateThreadFile: ThreadStore['updateThreadFile']
}

export type FirstProjects = ReturnType<typeof createFirstProjects>

export function createFirstProjects(needs: FirstProjectsNeeds) {
  const { logTelemetry, getConfigPayloadAsync, projects, workspaces, updateThreadFile } = needs

  /** The first of the list: this one, unless another is there, perhaps since we last looked. */
  async function beginListWith(project: Project): Promise<{ project: Project; created: boolean }> {
    const [known] = await projects.listProjects()
    const [first = project] = known
      ? [known]
      : await projects.writeProjects(list => (list[0] ? list : [project]))
    return { project: first, created: first.id === project.id }
  }

  async function knownWorkspaces(config: MainConfig): Promise<CloudWorkspace[]> {
    const { workspaces: kept } = await workspaces.readCloudWorkspacesCacheAsync(config)
    const fresh = await workspaces
      .refresh(config)
      .catch(error => (kept.length > 0 ? [] : Promise.reject(error)))
    return fresh.length > 0 ? fresh : kept
  }

  async function writeOnboardingThread(
    { id: projectId }: Project,
    email: string,
  ): Promise<string | undefined> {
    const name = friendlyNameFromEmail(email)
    const text = name === 'there' ? "Hi. I'm Nuvro." : `Hi ${name}. I'm Nuvro.`
    const now = Date.now()
    const written = updateThreadFile(projectId, WELCOME_CHAT, stored =>
      stored
        ? null
        : {
            id: WELCOME_CHAT,
            projectId,
            title: 'Start here',
            createdAt: now,
            updatedAt: now,
            backend: 'nuvro',
            archivedAt: null,
            messages: [{ id: 'welcome', role: 'assistant', text, createdAt: now }],
          },
    )
    // The project serves without its greeting.
    return written.then(
      () => WELCOME_CHAT,
      () => undefined,
    )
  }

  async function bootstrapCloudProject() {
    const config = await getConfigPayloadAsync({ includeCli: false })
    if (!config.authToken) return declined('signed_out')
    if ((await projects.listProjects()).length > 0) return declined('projects_exist')
    const known = await knownWorkspaces(config).catch(messageOf)
    if (typeof known === 'string') return { ...declined('load_failed'), error: known }

    const [best, ...others] = known
      .filter(({ businessId, workspaceId }) => businessId && workspaceId)
      .sort((a, b) => rankOnboardingWorkspace(b) - rankOnboardingWorkspace(a))
    if (!best) return declined('no_business_workspace')
    const score = rankOnboardingWorkspace(best)
    if (others.length > 0 && score < CLEAR_CHOICE) return declined('multiple_workspaces')

    const { project, created } = await beginListWith(createCloudProjectFromWorkspace(best, Date.now()))
    if (!created) return declined('projects_exist')
    const threadId = await writeOnboardingThread(project, config.userEmail)
    const { businessId, workspaceId } = best
    logTelemetry('cloud_workspace_bootstrapped', { projectId: project.id, businessId, workspaceId, score })
    return { ok: true, project, threadId }
  }

  async function bootstrapPersonalProject(name?: string) {
    const { authToken, userEmail } = await getConfigPayloadAsync({ includeCli: false })
    if (!authToken) return declined('signed_out')
    const own = createPersonalCloudProject(name || friendlyNameFromEmail(userEmail), Date.now())
    const { project, created } = await beginListWith(own)
    if (!created) return declined('projects_exist')
    logTelemetry('personal_cloud_bootstrapped', { projectId: project.id })
    return { ok: true, project, threadId: null }
  }

  /** Needs no sign-in. */
  async function bootstrapTalkFirstProject(name?: string) {
    const { project, created } = await beginListWith({
      ...createPersonalCloudProject(name || 'Nuvro', Date.now()),
      detail: 'Talk first. Sign in when cloud work needs your account.',
    })
    if (created) logTelemetry('talk_first_project_bootstrapped', { projectId: project.id })
    return { ok: true, project, created, ...(created && { threadId: null }) }
  }

  return { bootstrapCloudProject, bootstrapPersonalProject, bootstrapTalkFirstProject }
}

export function friendlyNameFromEmail(email = ''): string {
  const [own = ''] = email.trim().split('@')
  const pieces = own.split(/[._-]+/).filter(Boolean)
  return pieces.map(capitalizeLabel).join(' ') || 'there'
}

function rankOnboardingWorkspace({
  name,
  detail,
  businessId,
  workspaceId,
  agentId,
  ready,
}: CloudWorkspace): number {
  const words = `${name} ${detail} ${businessId}`.toLowerCase()
  const points: [unknown, number][] = [
    [businessId, 10],
    [workspaceId, 10],
    [agentId, 6],
    [ready, 4],
    [words.includes('primary'), 40],
    [words.includes('studio'), 20],
  ]
  return points.reduce((score, [holds, worth]) => score + (holds ? worth : 0), 0)
}

const declined = (reason: string) => ({ ok: false, reason })
