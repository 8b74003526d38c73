/** Projects that are synced with a cloud computer, manually and automatically. */
import type { ProjectList } from '../projects/projectList'
import { createCloudFolderAuto } from './auto/cloudFolderAuto'
import { createTargets } from './auto/targets'
import { watchFolder } from './auto/watchFolder'
import { createCloudFolder } from './engine/cloudFolder'
import { createOwnLinks } from './ownLinks'
import { createProjectSync, livesHere, type ProjectSyncNeeds } from './projectSync'

export interface CloudFolderServiceNeeds extends Omit<ProjectSyncNeeds, 'onSettledByHand' | 'isOwnLink'> {
  projects: ProjectSyncNeeds['projects'] & Pick<ProjectList, 'listProjects'>
  platform: NodeJS.Platform
}

export type CloudFolderService = ReturnType<typeof createCloudFolderService>

export function createCloudFolderService(needs: CloudFolderServiceNeeds) {
  const { local, computers, projects, platform, broadcastCloudFolder, logTelemetry } = needs
  const { cloudFolderTargetCached, cloudFolderIsAwake } = createTargets(computers)
  const isOwnLink = createOwnLinks({ local, computers })
  const { startCloudFolderSync, detachCloudFolder, repeatProgress } = createProjectSync({
    local,
    computers,
    isOwnLink,
    projects,
    broadcastCloudFolder,
    logTelemetry,
    onSettledByHand: projectId => auto.resume(projectId),
  })

  const auto: ReturnType<typeof createCloudFolderAuto> = createCloudFolderAuto({
    async listLinked() {
      const [signedIn, list] = await Promise.all([computers.cloudFolderAccount(), projects.listProjects()])
      const linked = list.filter(livesHere).map(async project => {
        const { id, path: root, cloudFolder: link } = project
        if (!link || !signedIn || !(await isOwnLink(project, signedIn))) return []
        return { id, root, computerId: link.computerId, remoteDir: link.remoteDir }
      })
      return (await Promise.all(linked)).flat()
    },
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

/** Copies that agents and self-tests run never sync the person's files automatically. */
export function maySyncByItself(env: NodeJS.ProcessEnv): boolean {
  const isTestCopy = Object.keys(env).some(
    name => /^TARQUEN_(AGENT_RUN$|.*SMOKE)/.test(name) && env[name] === '1',
  )
  return env.TARQUEN_CLOUD_FOLDER_AUTO !== '0' && !isTestCopy
}
