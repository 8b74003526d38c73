/** Project folders that are synced with a cloud computer. */
import { cloudFoldersFeature } from '../features/cloudFolders/cloudFolders'
import { createCloudFolderService, maySyncByItself } from '../lib/cloudFolders/cloudFolders'
import { createComputers } from '../lib/cloudFolders/computers'
import type { Areas } from '.'
import { cloudFoldersSlots } from './slots'

export interface CloudFoldersArea {
  /** Reads again which projects are linked. */
  refresh(): Promise<void>
}

export function assembleCloudFolders(areas: Areas): CloudFoldersArea {
  const { account, backend, projects, windows } = areas
  const { dataFolder, env, files, home, machine, telemetry } = areas.launch
  const { agentPathEnv, runProcessCapture } = areas.application
  const { bridge, isTrustedSender } = areas.security

  const cloudFolders = createCloudFolderService({
    local: { home, agentPathEnv, runProcessCapture },
    platform: machine.platform,
    computers: createComputers({
      dataFolder,
      queueFileOperation: files.queueFileOperation,
      backend,
      mainAccountForRequest: account.mainAccountForRequest,
      readProjectsAsync: projects.readProjectsAsync,
      neighbours: cloudFoldersSlots(areas),
    }),
    projects,
    broadcastCloudFolder: event => bridge.push(windows.pages(), 'onCloudFolderEvent', event),
    logTelemetry: telemetry.logTelemetry,
  })
  cloudFoldersFeature({ bridge, cloudFolders, isTrustedSender })

  const { auto } = cloudFolders
  if (maySyncByItself(env)) void auto.start()
  areas.application.runningWork.enter('cloudFolderSync', { end: auto.stop })
  return { refresh: auto.refresh }
}
