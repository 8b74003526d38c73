import { Dialog } from 'radix-ui'
import type { ReactNode } from 'react'

interface SidebarDrawerProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  children: ReactNode
}

/** In a narrow window the list lies over the chat until the person has picked something. */
export const SidebarDrawer = ({ open, onOpenChange, children }: SidebarDrawerProps) => (
  <Dialog.Root open={open} onOpenChange={onOpenChange}>
    <Dialog.Portal>
      <Dialog.Overlay className="sidebar-scrim" />
      <Dialog.Content
        className="sidebar sidebar-drawer"
        aria-describedby={undefined}
        data-native-page-overlay=""
        data-part="workspace-nav"
      >
        <Dialog.Title hidden>Projects and chats</Dialog.Title>
        {children}
      </Dialog.Content>
    </Dialog.Portal>
  </Dialog.Root>
)
