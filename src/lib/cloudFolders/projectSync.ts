/** A project's syncs: one at a time for all callers, reported to every window, and saved in the project's row. */
import type { CloudFolderEvent, CloudFolderSyncResult, Project, ProjectCloudFolder } from '../../types'
import { accountOwner } from '../backend/accountOwner'
import { refuse } from '../base/answers'
import { createKeyedQueue } from '../base/async/keyedQueue'
import { messageOf } from '../base/errors'
import type { ProjectList } from '../projects/projectList'
import type { LogTelemetry } from '../telemetry/logTelemetry'
import { type Computers, cloudComputerId, SIGN_IN_FIRST } from './computers'
import { createCloudFolder, type LocalNeeds } from './engine/cloudFolder'
import type { createOwnLinks } from './ownLinks'

export interface ProjectSyncNeeds {
  isOwnLink: ReturnType<typeof createOwnLinks>
  local: LocalNeeds
  computers: Computers
  projects: Pick<ProjectList, 'readProjectsAsync' | 'writeProjects'>
  broadcastCloudFolder(event: CloudFolderEvent): void
  /** A manual sync has succeeded. */
  onSettledByHand(projectId: string): void
  logTelemetry: LogTelemetry
}

export const livesHere = (project?: Project): project is Project & { path: string } =>
  Boolean(project?.path) && project?.kind !== 'cloud'

export function createProjectSync(needs: ProjectSyncNeeds) {
  const { local, computers, isOwnLink, projects, broadcastCloudFolder, logTelemetry } = needs
  const inTurn = createKeyedQueue()
  const cloudFolderSyncs = new Map<string, Promise<CloudFolderSyncResult>>()
  /** The progress of running syncs, by project. */
  const stepsSoFar = new Map<string, CloudFolderEvent[]>()
  const find = async (projectId: string) =>
    (await projects.readProjectsAsync()).find(({ id }) => id === projectId)

  /** Never rejects. A call during a sync gets that sync's result. */
  function startCloudFolderSync(projectId: string, computerId?: unknown, auto = false) {
    const running = cloudFolderSyncs.get(projectId)
    if (running) return running
    stepsSoFar.set(projectId, [])
    tellStep({ projectId, kind: 'progress', step: 'starting', auto })
    const sync = cloudFolderSyncOnce(projectId, computerId)
      .catch(error => refuse(messageOf(error, 'The sync did not finish.').slice(0, 300)))
      .then(result => {
        cloudFolderSyncs.delete(projectId)
        stepsSoFar.delete(projectId)
        broadcastCloudFolder({ projectId, kind: 'result', auto, result })
        if (!auto && result.ok) needs.onSettledByHand(projectId)
        return result
      })
    cloudFolderSyncs.set(projectId, sync)
    return sync
  }

  async function cloudFolderSyncOnce(projectId: string, asked: unknown): Promise<CloudFolderSyncResult> {
    const project = await find(projectId)
    if (!livesHere(project)) return refuse('Pick a project that lives on this Mac.')
    const signedIn = await computers.cloudFolderAccount()
    if (!signedIn) return refuse(SIGN_IN_FIRST)
    // The destination of a person's files is never guessed.
    const own = (await isOwnLink(project, signedIn)) ? project.cloudFolder : undefined
    const computerId = cloudComputerId(asked) || cloudComputerId(own?.computerId)
    if (!computerId) return { ok: false, needsComputer: true }
    // False until a sync has succeeded: one that fails early or is interrupted can't record that.
    if (own?.match) await link(projectId, { ...own, match: false }).catch(() => {})
    const target = await computers.cloudFolderTarget(signedIn, computerId)
    if (!target.ok) return target

    const { name: computerName, binding, api, wake } = target
    const folder = createCloudFolder({
      local,
      api,
      wake,
      onProgress: ({ step, files, total }) => tellStep({ projectId, kind: 'progress', step, files, total }),
    })
    const saved = own?.computerId === computerId ? own.remoteDir : undefined
    const pair = { root: project.path, binding, remoteDir: saved }
    const claimed = await inTurn('claims', async () => {
      const roots = (await projects.readProjectsAsync()).flatMap(({ path }) => path ?? [])
      return folder.claimRemoteDir(pair, roots)
    })
    const result = await folder.sync({ ...pair, remoteDir: claimed })

    const owner = accountOwner(signedIn.account)
    const {
      ok,
      files,
      sent = 0,
      received = 0,
      removed = 0,
      durationMs,
      remoteDir = '',
      syncedAt = 0,
    } = result
    logTelemetry('cloud_folder_sync', {
      ok,
      personal: computerId === 'personal',
      files: files ?? 0,
      sent,
      received,
      removed,
      conflicts: result.conflicts?.length ?? 0,
      durationMs,
    })
    if (result.space) await computers.recordSpace(computerId, result.space, owner)
    if (files !== undefined)
      await link(projectId, { computerId, computerName, remoteDir, syncedAt, match: ok, files, owner })
    return { ...result, computerName }
  }

  /** Removes only the link: the cloud's copy and the saved sync state stay. */
  async function detachCloudFolder(projectId: string) {
    if (!projectId) return refuse('Pick a project first.')
    const project = await find(projectId)
    if (cloudFolderSyncs.has(projectId)) return refuse('It is syncing right now. Try again in a moment.')
    if (!project) return refuse('Project not found.')
    await link(projectId, undefined)
    logTelemetry('cloud_folder_detach', { ok: true })
    const { computerName, remoteDir } = project.cloudFolder ?? {}
    return { ok: true as const, computerName, remoteDir }
  }

  const link = (projectId: string, cloudFolder: ProjectCloudFolder | undefined) =>
    projects.writeProjects(list => list.map(row => (row.id === projectId ? { ...row, cloudFolder } : row)))

  function tellStep(step: CloudFolderEvent): void {
    stepsSoFar.get(step.projectId)?.push(step)
    broadcastCloudFolder(step)
  }

  /** Repeating known steps leaves a page unchanged. */
  function repeatProgress(): void {
    for (const step of [...stepsSoFar.values()].flat()) broadcastCloudFolder(step)
  }

  return { startCloudFolderSync, detachCloudFolder, repeatProgress }
}
