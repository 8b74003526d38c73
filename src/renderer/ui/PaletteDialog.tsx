import { Dialog } from 'radix-ui'
import type { ReactNode } from 'react'
import './float.css'
import './paletteDialog.css'
import { returnFocus } from './returnFocus'

export interface PaletteDialogProps {
  /** Read out, not shown. */
  title: string
  onClose: () => void
  children: ReactNode
}

/** What floats around a `SearchList` that is called up from the keyboard. */
export function PaletteDialog({ title, onClose, children }: PaletteDialogProps) {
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
              returnFocus()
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
