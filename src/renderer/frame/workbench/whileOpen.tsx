import type { ComponentType } from 'react'
import { useStore } from 'zustand'
import type { DialogName } from './dialogs'
import { useWorkbench } from './useWorkbench'

export const useIsDialogOpen = (name: DialogName): boolean =>
  useStore(useWorkbench().dialogs.state, ({ open }) => open === name)

/** An overlay that draws the dialog only while it is open, so that it begins afresh each time. */
export function whileOpen(name: DialogName, Content: ComponentType<{ onClose: () => void }>): ComponentType {
  return function Overlay() {
    const { dialogs } = useWorkbench()
    return useIsDialogOpen(name) && <Content onClose={() => dialogs.close(name)} />
  }
}
