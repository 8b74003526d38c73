import { DropdownMenu as Radix } from 'radix-ui'
import type { ReactNode } from 'react'
import { createPortal } from 'react-dom'
import './float.css'
import './menu.css'
import { returnFocus } from './returnFocus'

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
          returnFocus()
        }}
      >
        {children}
      </Radix.Content>
    </Radix.Root>,
    document.body,
  )
}
