/**
 * The one-time card about protected folders. Engines run under this application's name, so their work in such a folder
 * makes macOS ask the person again and again; the card offers to settle it once.
 */
import type { PermissionMomentPayload } from '../../types'
import type { SendChatEvent } from '../application/requests/chatBroadcast'
import { permissionMomentSeen } from '../application/startup/resumeGate'
import type { Page } from '../security/pages'
import type { PermissionMoment } from '../security/permissionMoment'
import { FULL_DISK_ACCESS_SETTINGS_URL } from '../security/privacyPanes'
import type { LogTelemetry } from '../telemetry/logTelemetry'
import { protectedProjectFolderForPath } from './protectedFolders'

/** What brought the person to the folder. */
export type PermissionMomentSource =
  'add_project' | 'create_project' | 'pick_directory' | 'loop_resume' | 'project_picker'

export interface FilePermissionMomentNeeds {
  home: string
  platform: NodeJS.Platform
  permissionMoment: Pick<PermissionMoment, 'readFilePermissionMomentState'>
  sendChatEvent: SendChatEvent
  logTelemetry: LogTelemetry
  now?: () => number
}

export function createFilePermissionMoment(needs: FilePermissionMomentNeeds) {
  const { home, platform, permissionMoment, sendChatEvent, logTelemetry, now = Date.now } = needs
  let shownSinceStart = false

  return {
    /** True when the page got the card. Only what the person does with it keeps it from coming after the next start. */
    async maybeEmitFilePermissionMoment(
      page: Page,
      projectPath: string,
      source: PermissionMomentSource = 'project_picker',
    ): Promise<boolean> {
      const folder = platform === 'darwin' && protectedProjectFolderForPath(projectPath, home, platform)
      if (!folder) return false
      const seen = permissionMomentSeen(await permissionMoment.readFilePermissionMomentState())
      if (seen || shownSinceStart) return false

      const requestId = `permission-moment-${now()}`
      const data: PermissionMomentPayload = {
        event: 'tarquen:permission-moment',
        folder,
        deepLink: FULL_DISK_ACCESS_SETTINGS_URL,
      }
      const event = { requestId, type: 'permission-moment', data } as const
      if (!sendChatEvent(page, event, { requestId, backend: 'permission-moment' })) return false
      shownSinceStart = true
      logTelemetry('permission_moment_shown', { folder, source })
      return true
    },
  }
}
