import { Dialog } from 'radix-ui'
import { type ReactNode, useRef } from 'react'

interface SidebarDrawerProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  children: ReactNode
}

/** In a narrow window the list lies over the chat until the person has picked something. */
export function SidebarDrawer({ open, onOpenChange, children }: SidebarDrawerProps) {
  const opener = useRef<Element | null>(null)
  return (
    <Dialog.Root open={open} onOpenChange={onOpenChange}>
      <Dialog.Portal>
        <Dialog.Overlay className="frame-sidebar-scrim" />
        <Dialog.Content
          className="frame-sidebar-drawer"
          aria-describedby={undefined}
          data-native-page-overlay=""
          data-part="workspace-nav"
          onOpenAutoFocus={() => {
            opener.current = document.activeElement
          }}
          onCloseAutoFocus={event => {
            event.preventDefault()
            // A chat that was picked has the focus already.
            const isFree = document.activeElement === document.body
            if (isFree && opener.current instanceof HTMLElement) opener.current.focus()
          }}
        >
          <Dialog.Title hidden>Projects and chats</Dialog.Title>
          {children}
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
