import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse, refuse } from '../../lib/base/answers'
import type { PermissionMoment } from '../../lib/security/permissionMoment'
import {
  COMPUTER_USE_PANES,
  type ComputerUsePane,
  FULL_DISK_ACCESS_SETTINGS_URL,
  MICROPHONE_SETTINGS_URL,
} from '../../lib/security/privacyPanes'
import type { Result } from '../../types/result'
import type { Neighbours } from './neighbours'

export interface PermissionsNeeds {
  bridge: MainBridge
  platform: NodeJS.Platform
  openExternal: (address: string) => Promise<unknown>
  permissionMoment: PermissionMoment
  computerUse: Neighbours['computerUse']
  messages: Neighbours['messages']
}

/** Opens the right pane of System Settings when the person wants to give the application a permission. */
export function permissionsFeature({
  bridge,
  platform,
  openExternal,
  permissionMoment,
  computerUse,
  messages,
}: PermissionsNeeds): void {
  const isMac = platform === 'darwin'

  function open(pane: string, failure: string): Promise<Result> {
    return answerOrRefuse(async () => {
      await openExternal(pane)
      return { ok: true }
    }, failure)
  }

  async function openFullDiskAccess(source: 'permission_moment' | 'imessage_permissions'): Promise<Result> {
    const opened = await open(FULL_DISK_ACCESS_SETTINGS_URL, 'Could not open Privacy settings.')
    if (opened.ok) await permissionMoment.markFullDiskAccessPermissionMomentSeen({ source })
    return opened
  }

  async function askForAccess(pane: ComputerUsePane): Promise<void> {
    if (pane === 'screen' && (await computerUse.permissionStatus()).screenRecording === 'granted') return
    await computerUse.askForAccess(pane)
  }

  bridge.handle('openFullDiskAccess', () =>
    isMac ? openFullDiskAccess('permission_moment') : refuse('Full Disk Access is a macOS setting.'),
  )

  bridge.handle('openIMessagePermissions', () =>
    isMac ? openFullDiskAccess('imessage_permissions') : refuse('iMessage local setup requires macOS.'),
  )

  bridge.handle('triggerIMessagePermission', () =>
    isMac ? messages.triggerPermission() : refuse('iMessage local setup requires macOS.'),
  )

  bridge.handle('openMicrophonePermissions', () =>
    isMac
      ? open(MICROPHONE_SETTINGS_URL, 'Could not open Microphone settings.')
      : refuse('Microphone permissions are managed in macOS System Settings.'),
  )

  bridge.handle('dismissPermissionMoment', async () => {
    await permissionMoment.markFullDiskAccessPermissionMomentSeen({ source: 'dismissed', dismissed: true })
    return { ok: true }
  })

  bridge.handle('computerUse.openPermissionPane', async ({ pane }) => {
    if (!Object.hasOwn(COMPUTER_USE_PANES, pane)) return refuse('pane must be "screen" or "accessibility".')
    if (!isMac) return refuse('Computer use permissions are macOS settings.')
    // The pane opens beside macOS's own question, whatever becomes of that.
    askForAccess(pane).catch(() => {})
    return open(COMPUTER_USE_PANES[pane], 'Could not open System Settings.')
  })
}
