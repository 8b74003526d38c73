import type { MainBridge } from '../../../bridge/main'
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

  async function open(pane: string, failure: string): Promise<Result> {
    try {
      await openExternal(pane)
      return { ok: true }
    } catch (error) {
      return { ok: false, error: (error instanceof Error && error.message) || failure }
    }
  }

  async function openFullDiskAccess(source: 'permission_moment' | 'imessage_permissions'): Promise<Result> {
    const opened = await open(FULL_DISK_ACCESS_SETTINGS_URL, 'Could not open Privacy settings.')
    if (opened.ok) await permissionMoment.markFullDiskAccessPermissionMomentSeen({ source })
    return opened
  }

  async function askForAccess(pane: ComputerUsePane): Promise<void> {
    if (pane === 'screen' && computerUse.permissionStatus().screenRecording === 'granted') return
    await computerUse.askForAccess(pane)
  }

  bridge.handle('openFullDiskAccess', () =>
    isMac ? openFullDiskAccess('permission_moment') : refused('Full Disk Access is a macOS setting.'),
  )

  bridge.handle('openIMessagePermissions', () =>
    isMac ? openFullDiskAccess('imessage_permissions') : refused('iMessage local setup requires macOS.'),
  )

  bridge.handle('triggerIMessagePermission', () =>
    isMac ? messages.triggerPermission() : refused('iMessage local setup requires macOS.'),
  )

  bridge.handle('openMicrophonePermissions', () =>
    isMac
      ? open(MICROPHONE_SETTINGS_URL, 'Could not open Microphone settings.')
      : refused('Microphone permissions are managed in macOS System Settings.'),
  )

  bridge.handle('dismissPermissionMoment', async () => {
    await permissionMoment.markFullDiskAccessPermissionMomentSeen({ source: 'dismissed', dismissed: true })
    return { ok: true }
  })

  bridge.handle('computerUse.openPermissionPane', async ({ pane }) => {
    if (!Object.hasOwn(COMPUTER_USE_PANES, pane)) return refused('pane must be "screen" or "accessibility".')
    if (!isMac) return refused('Computer use permissions are macOS settings.')
    // The pane opens beside macOS's own question, whatever becomes of that.
    askForAccess(pane).catch(() => {})
    return open(COMPUTER_USE_PANES[pane], 'Could not open System Settings.')
  })
}

const refused = (error: string): Result => ({ ok: false, error })
