import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse, refuse } from '../../lib/base/answers'
import type { FolderAccess } from '../../lib/projects/folderAccess'
import { probeFullDiskAccess } from '../../lib/projects/fullDiskAccess'
import type { PageMessage } from '../../lib/security/pages'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'
import type { FolderAccessGrant } from '../../types'

export interface FolderAccessFeatureNeeds {
  bridge: MainBridge
  home: string
  folderAccess: FolderAccess
  isTrustedSender: (message: PageMessage) => boolean
  logTelemetry: LogTelemetry
}

/** The folders that the person gave the application for good, for the settings to show and change. */
export function folderAccessFeature(needs: FolderAccessFeatureNeeds): void {
  const { bridge, home, folderAccess, isTrustedSender, logTelemetry } = needs

  /** Answers with the grants as they are after the work, or with the reason why it wasn't done. */
  async function answer(message: PageMessage, work: () => Promise<FolderAccessGrant[]>) {
    if (!isTrustedSender(message)) return refuse('untrusted sender')
    return answerOrRefuse(async () => {
      const grants = await work()
      return { ok: true, grants, fullDiskAccess: await probeFullDiskAccess(home) }
    })
  }

  bridge.handle('folderAccessList', async (_, message) => {
    const result = await answer(message, async () => (await folderAccess.readFolderAccessStore()).grants)
    const { grants, fullDiskAccess } = result.ok ? result : {}
    logTelemetry('folder_access_open', { ok: result.ok, grantCount: grants?.length, fullDiskAccess })
    return result
  })

  bridge.handle('folderAccessGrant', async (payload, message) => {
    const startedAt = Date.now()
    const via = payload.via === 'drop' ? 'drop' : 'pick'
    const result = await answer(message, () => folderAccess.grant(payload.path, via))
    logTelemetry('folder_access_grant', { ok: result.ok, via, durationMs: Date.now() - startedAt })
    return result
  })

  bridge.handle('folderAccessRevoke', ({ path }, message) => answer(message, () => folderAccess.revoke(path)))
}
