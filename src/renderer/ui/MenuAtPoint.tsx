import { DropdownMenu as Radix } from 'radix-ui'
import { type ReactNode, useState } from 'react'
import { createPortal } from 'react-dom'
import './float.css'
import './menu.css'

export interface MenuAtPointProps {
  label: string
  /** In the window. */
  x: number
  y: number
  onClose: () => void
  children: ReactNode
}

/** A menu that is open as long as it is drawn. One of these serves all rows of a list. */
export function MenuAtPoint({ label, x, y, onClose, children }: MenuAtPointProps) {
  const [opener] = useState(document.activeElement)
  return createPortal(
    <Radix.Root open modal={false} onOpenChange={onClose}>
      <Radix.Trigger asChild>
        <span style={{ position: 'fixed', left: x, top: y }} />
      </Radix.Trigger>
      <Radix.Content
        className="ui-float ui-menu"
        style={{ minWidth: 220 }}
        aria-label={label}
        aria-labelledby={undefined}
        align="start"
        collisionPadding={8}
        data-native-page-overlay=""
        onCloseAutoFocus={event => {
          event.preventDefault()
          // What was chosen may have given the focus to a field or a dialog.
          if (document.activeElement === document.body && opener instanceof HTMLElement) opener.focus()
        }}
      >
        {children}
      </Radix.Content>
    </Radix.Root>,
    document.body,
  )
}
