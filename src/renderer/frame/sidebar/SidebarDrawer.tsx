import { Dialog } from 'radix-ui'
import type { ReactNode } from 'react'
import { returnFocus } from '../../ui/returnFocus'

interface SidebarDrawerProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  children: ReactNode
}

/** In a narrow window the list lies over the chat until the person has picked something. */
export function SidebarDrawer({ open, onOpenChange, children }: SidebarDrawerProps) {
  return (
    <Dialog.Root open={open} onOpenChange={onOpenChange}>
      <Dialog.Portal>
        <Dialog.Overlay className="frame-sidebar-scrim" />
        <Dialog.Content
          className="frame-sidebar-drawer"
          aria-describedby={undefined}
          data-native-page-overlay=""
          data-part="workspace-nav"
          onClick={({ target }) =>
            target instanceof Element && target.closest('[data-uncovers]') && onOpenChange(false)
          }
          onCloseAutoFocus={event => {
            event.preventDefault()
            returnFocus()
          }}
        >
          <Dialog.Title hidden>Projects and chats</Dialog.Title>
          {children}
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
