/**
 * Cloud workspaces in the project picker. The last list is kept on the disk, so that it shows at once, but only to the
 * person whose it is.
 */
import { join } from 'node:path'
import type { CloudWorkspace, Project } from '../../../types'
import type { GetConfigPayload, MainConfig } from '../../account/configuration'
import { accountOwner } from '../../backend/accountOwner'
import type { SignedInAccount } from '../../backend/staleReads'
import { refuse } from '../../base/answers'
import { messageOf } from '../../base/errors'
import { readJsonFields } from '../../base/files/fileProbes'
import type { QueueFileWrite } from '../../base/files/fileQueue'
import { hasText, listOf, numberOf, recordOf } from '../../base/json/fields'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import type { ProjectList } from '../projectList'
import { createCloudProjectFromWorkspace } from '../projectRows'

const CLOUD_WORKSPACES_FILE = 'cloud-workspaces.json'

export interface CloudWorkspacesNeeds {
  dataFolder: string
  queueFileWrite: QueueFileWrite
  logTelemetry: LogTelemetry
  getConfigPayloadAsync: GetConfigPayload
  fetchCloudWorkspaces: (backendUrl: string, token: string) => Promise<CloudWorkspace[]>
  writeProjects: ProjectList['writeProjects']
}

export type CloudWorkspaces = ReturnType<typeof createCloudWorkspaces>

export function createCloudWorkspaces(needs: CloudWorkspacesNeeds) {
  const { queueFileWrite, logTelemetry, getConfigPayloadAsync, fetchCloudWorkspaces, writeProjects } = needs
  const file = join(needs.dataFolder, CLOUD_WORKSPACES_FILE)

  /** An unreadable cache counts as empty, and so does one that is somebody else's or names nobody. */
  async function readCloudWorkspacesCacheAsync(account: SignedInAccount) {
    const { workspaces, updatedAt, owner } = await readJsonFields(file)
    if (!hasText(owner) || owner !== accountOwner(account)) return { workspaces: [], updatedAt: 0 }
    return {
      workspaces: listOf<CloudWorkspace>(workspaces).filter(hasId),
      updatedAt: numberOf(updatedAt) ?? 0,
    }
  }

  const writeCloudWorkspacesCache = (workspaces: CloudWorkspace[], owner: string) =>
    void queueFileWrite(file, JSON.stringify({ owner, workspaces, updatedAt: Date.now() }, null, 2))

  /** An empty answer may be half a failure, so it doesn't replace what is kept. */
  async function refresh(config: MainConfig): Promise<CloudWorkspace[]> {
    const workspaces = await fetchCloudWorkspaces(config.backendUrl, config.authToken)
    if (workspaces.length > 0) writeCloudWorkspacesCache(workspaces, accountOwner(config))
    return workspaces
  }

  async function list() {
    const config = await getConfigPayloadAsync({ includeCli: false })
    if (!config.authToken)
      return { ...refuse('Sign in to Nuvro to connect cloud workspaces.'), workspaces: [] }
    const kept = await readCloudWorkspacesCacheAsync(config)
    const fresh = refresh(config)
    if (kept.workspaces.length === 0)
      return fresh.then(
        workspaces => ({ ok: true, workspaces }),
        error => ({ ...refuse(messageOf(error)), workspaces: [] }),
      )
    fresh.catch(error => logTelemetry('cloud_workspace_refresh_failed', { error: messageOf(error) }))
    return { ok: true, cached: true, ...kept }
  }

  /** A workspace that is a project already moves to the top. */
  async function addAsProject(workspace: CloudWorkspace): Promise<Project | null> {
    if (!hasId(workspace)) return null
    const [first] = await writeProjects(projects => {
      const project =
        projects.find(({ kind, computerId }) => kind === 'cloud' && computerId === workspace.id) ??
        createCloudProjectFromWorkspace(workspace, Date.now())
      return [project, ...projects.filter(other => other !== project)]
    })
    return first ?? null
  }

  return { list, addAsProject, refresh, readCloudWorkspacesCacheAsync }
}

const hasId = (workspace: unknown) => hasText(recordOf(workspace).id)
