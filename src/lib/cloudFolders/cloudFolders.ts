/** Projects that are kept in step with a cloud computer: by hand, and by themselves. */
import type { ProjectList } from '../projects/projectList'
import { createCloudFolderAuto } from './auto/cloudFolderAuto'
import { createTargets } from './auto/targets'
import { watchFolder } from './auto/watchFolder'
import { createCloudFolder } from './engine/cloudFolder'
import { createProjectSync, livesHere, type ProjectSyncNeeds } from './projectSync'

export interface CloudFolderServiceNeeds extends Omit<ProjectSyncNeeds, 'onSettledByHand'> {
  projects: ProjectSyncNeeds['projects'] & Pick<ProjectList, 'listProjects'>
  platform: NodeJS.Platform
}

export type CloudFolderService = ReturnType<typeof createCloudFolderService>

export function createCloudFolderService(needs: CloudFolderServiceNeeds) {
  const { local, computers, projects, platform, broadcastCloudFolder, logTelemetry } = needs
  const { cloudFolderTargetCached, cloudFolderIsAwake } = createTargets(computers)
  const { startCloudFolderSync, detachCloudFolder, repeatProgress } = createProjectSync({
    local,
    computers,
    projects,
    broadcastCloudFolder,
    logTelemetry,
    onSettledByHand: projectId => auto.resume(projectId),
  })

  const auto: ReturnType<typeof createCloudFolderAuto> = createCloudFolderAuto({
    listLinked: async () =>
      (await projects.listProjects())
        .filter(livesHere)
        .flatMap(({ id, path: root, cloudFolder: link }) =>
          link?.computerId ? { id, root, computerId: link.computerId, remoteDir: link.remoteDir } : [],
        ),
    async hasChanges({ root, computerId, remoteDir }) {
      const target = await cloudFolderTargetCached(computerId)
      if (!target?.ok) return false
      const { api, binding } = target
      return createCloudFolder({ local, api }).hasLocalChanges({ root, binding, remoteDir })
    },
    isAwake: cloudFolderIsAwake,
    syncProject: ({ id }) => startCloudFolderSync(id, undefined, true),
    watch: (root, onChange) => watchFolder(root, onChange, platform),
  })

  return {
    startCloudFolderSync,
    detachCloudFolder,
    repeatProgress,
    cloudFolderComputers: computers.cloudFolderComputers,
    auto,
  }
}

/** Copies that agents and self-tests run never move the person's files by themselves. */
export function maySyncByItself(env: NodeJS.ProcessEnv): boolean {
  const isTestCopy = Object.keys(env).some(
    name => /^TARQUEN_(AGENT_RUN$|.*SMOKE)/.test(name) && env[name] === '1',
  )
  return env.TARQUEN_CLOUD_FOLDER_AUTO !== '0' && !isTestCopy
}
