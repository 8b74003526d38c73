/** Projects that live on a cloud computer, and project folders that work for a cloud business. */
import { cloudProjectsFeature } from '../../features/projects/cloudProjects'
import { createCloudWorkspaces } from '../../lib/projects/cloud/cloudWorkspaces'
import { createWorkspaceSources } from '../../lib/projects/cloud/fetchWorkspaces'
import { createFirstProjects } from '../../lib/projects/cloud/firstProjects'
import {
  createCloudLocalBusinessService,
  type LocalBusinesses,
} from '../../lib/projects/cloud/localBusinesses'
import type { Areas } from '..'

export interface CloudProjectsArea extends ReturnType<typeof createWorkspaceSources> {
  localCloudBusinesses: LocalBusinesses
}

export function assembleCloudProjects(areas: Areas): CloudProjectsArea {
  const { application, backend, launch, projects, threads } = areas
  const { getConfigPayloadAsync, loadLocalFleetAccount } = areas.account
  const { bridge, isTrustedSender } = areas.security
  const { logTelemetry } = launch.telemetry
  const { apiJson } = backend

  const sources = createWorkspaceSources({
    backend,
    fallbackPickerUrl: application.settings.fallbackPickerUrl,
  })
  const workspaces = createCloudWorkspaces({
    dataFolder: launch.dataFolder,
    queueFileWrite: launch.files.queueFileWrite,
    logTelemetry,
    getConfigPayloadAsync,
    fetchCloudWorkspaces: sources.fetchCloudWorkspaces,
    writeProjects: projects.writeProjects,
  })
  const firstProjects = createFirstProjects({
    logTelemetry,
    getConfigPayloadAsync,
    projects,
    workspaces,
    updateThreadFile: threads.updateThreadFile,
  })
  const businesses = createCloudLocalBusinessService({
    apiJson,
    projects,
    loadAccount: loadLocalFleetAccount,
    sharedCopies: areas.docSharing.sharedCopies,
  })
  cloudProjectsFeature({ bridge, isTrustedSender, workspaces, firstProjects, businesses })
  return { ...sources, localCloudBusinesses: businesses }
}
