import { Dialog } from 'radix-ui'
import { type ReactNode, useState } from 'react'
import './float.css'
import './paletteDialog.css'

export interface PaletteDialogProps {
  /** Read out, not shown. */
  title: string
  onClose: () => void
  children: ReactNode
}

/** What floats around a `SearchList` that is called up from the keyboard. */
export function PaletteDialog({ title, onClose, children }: PaletteDialogProps) {
  const [opener] = useState(document.activeElement)
  return (
    <Dialog.Root open onOpenChange={onClose}>
      <Dialog.Portal>
        <Dialog.Overlay className="ui-palette-scrim">
          <Dialog.Content
            className="ui-float ui-palette"
            aria-modal="true"
            aria-describedby={undefined}
            onCloseAutoFocus={event => {
              event.preventDefault()
              // What was picked may have the focus already.
              if (document.activeElement === document.body && opener instanceof HTMLElement) opener.focus()
            }}
          >
            <Dialog.Title hidden>{title}</Dialog.Title>
            {children}
          </Dialog.Content>
        </Dialog.Overlay>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
