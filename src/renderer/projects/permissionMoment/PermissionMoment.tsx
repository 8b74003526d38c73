import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { PermissionMomentPayload } from '../../../types'
import { perWindow, useWorkbench } from '../../frame'
import { lazyView } from '../../ui'

export const permissionMomentOf = perWindow(() =>
  createStore<{ moment?: PermissionMomentPayload }>(() => ({})),
)

const FullDiskAccessMomentDialog = lazyView(
  async () => (await import('./FullDiskAccessMomentDialog')).FullDiskAccessMomentDialog,
)

/** Asks once about a project in a folder that macOS guards. */
export function PermissionMoment() {
  const workbench = useWorkbench()
  const { bridge, dialogs } = workbench
  const store = permissionMomentOf(workbench)
  const { moment } = useStore(store)
  if (!moment) return null
  return (
    <FullDiskAccessMomentDialog
      moment={moment}
      onOpenFolderSettings={() => dialogs.openSettings('computer')}
      onOpenPrivacySettings={() => bridge.openFullDiskAccess()}
      onDismiss={() => {
        store.setState({ moment: undefined })
        // At worst the question comes again after the next start.
        bridge.dismissPermissionMoment().catch(() => {})
      }}
    />
  )
}
