import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse, refuse } from '../../lib/base/answers'
import type { CloudFolderService } from '../../lib/cloudFolders/cloudFolders'
import { COMPUTERS_NOT_LOADED } from '../../lib/cloudFolders/computers'
import type { PageMessage } from '../../lib/security/pages'

export interface CloudFoldersFeatureNeeds {
  bridge: MainBridge
  cloudFolders: CloudFolderService
  isTrustedSender: (message: PageMessage) => boolean
}

const UNTRUSTED = refuse('Untrusted window.')

export function cloudFoldersFeature({ bridge, cloudFolders, isTrustedSender }: CloudFoldersFeatureNeeds) {
  bridge.handle('syncCloudFolder', ({ projectId, computerId }, message) =>
    isTrustedSender(message)
      ? cloudFolders.startCloudFolderSync(String(projectId ?? ''), computerId)
      : UNTRUSTED,
  )

  bridge.handle('detachCloudFolder', ({ projectId }, message) =>
    isTrustedSender(message)
      ? answerOrRefuse(() => cloudFolders.detachCloudFolder(String(projectId ?? '')))
      : UNTRUSTED,
  )

  bridge.handle('repeatCloudFolderProgress', cloudFolders.repeatProgress)

  bridge.handle('listCloudComputers', async (_, message) => {
    const answer = isTrustedSender(message)
      ? await cloudFolders.cloudFolderComputers().catch(() => refuse(COMPUTERS_NOT_LOADED))
      : UNTRUSTED
    return { computers: [], ...answer }
  })
}
