import type { MainBridge } from '../../../bridge/main'
import type { FolderSearchService } from '../../lib/projects/folderSearch/folderSearch'
import type { PageMessage } from '../../lib/security/pages'

export interface FolderSearchFeatureNeeds {
  bridge: MainBridge
  folderSearch: FolderSearchService
  isTrustedSender: (message: PageMessage) => boolean
}

export function folderSearchFeature({
  bridge,
  folderSearch,
  isTrustedSender,
}: FolderSearchFeatureNeeds): void {
  bridge.handle('searchFolders', async ({ query }, message) =>
    isTrustedSender(message)
      ? { ok: true, ...(await folderSearch.search(String(query ?? ''))) }
      : { ok: false, error: 'Untrusted window.', folders: [] },
  )
}
