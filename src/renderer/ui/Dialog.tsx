import { X } from 'lucide-react'
import { Dialog as Radix } from 'radix-ui'
import { type ReactElement, type ReactNode, type RefObject, useRef } from 'react'
import './dialog.css'
import './float.css'
import { IconButton } from './IconButton'
import { returnFocus } from './returnFocus'
import { isUnread } from './yieldToClicks'
import { yieldToTyping } from './yieldToTyping'

export interface DialogProps {
  open: boolean
  /** Escape, the close button and a press beside the dialog ask for false. */
  onOpenChange: (open: boolean) => void
  title: ReactNode
  description?: ReactNode
  /** Buttons, the one that goes on last. */
  actions?: ReactNode
  /** Takes the focus first; otherwise the first control does. A dialog that asks for consent gives it to its "no". */
  firstFocus?: RefObject<HTMLElement | null>
  /** It waits for an answer: a press beside it doesn't close it, and it has no close button. Escape still works. */
  isQuestion?: boolean
  /**
   * It opens by itself while the person may be typing or clicking: it takes neither a press nor a key until they pause,
   * and never a letter.
   */
  isUnasked?: boolean
  size?: 'small' | 'medium' | 'large'
  className?: string
  /** Its name as an attribute too, for whoever looks the dialog up by that. */
  label?: string
  children?: ReactNode
}

export function Dialog({
  open,
  onOpenChange,
  title,
  description,
  actions,
  firstFocus,
  isQuestion = false,
  isUnasked = false,
  size = 'medium',
  className = '',
  label,
  children,
}: DialogProps) {
  const content = useRef<HTMLDivElement>(null)
  const stopYielding = useRef<() => void>(undefined)

  function onOpen(event: Event): void {
    const dialog = event.target as HTMLElement
    if (isUnasked) {
      event.preventDefault()
      let opener = document.activeElement
      stopYielding.current = yieldToTyping({
        dialog,
        opener: () => opener,
        takeFocus() {
          if (!dialog.contains(document.activeElement)) opener = document.activeElement
          const first = firstFocus?.current ?? dialog
          first.focus()
        },
      })
    } else if (firstFocus?.current) {
      event.preventDefault()
      firstFocus.current.focus()
    }
  }

  function onClose(event: Event): void {
    event.preventDefault()
    stopYielding.current?.()
    returnFocus()
  }

  return (
    <Radix.Root open={open} onOpenChange={onOpenChange}>
      <Radix.Portal>
        <Radix.Overlay className="ui-dialog-scrim">
          <Radix.Content
            ref={content}
            className={`ui-float ui-dialog ${className}`}
            aria-label={label}
            data-size={size}
            role={isQuestion ? 'alertdialog' : 'dialog'}
            aria-modal="true"
            {...(!description && { 'aria-describedby': undefined })}
            onOpenAutoFocus={onOpen}
            onCloseAutoFocus={onClose}
            onPointerDownOutside={event =>
              (isQuestion || isUnread(content.current!)) && event.preventDefault()
            }
          >
            <Radix.Title>{title}</Radix.Title>
            {description && <Radix.Description>{description}</Radix.Description>}
            {children && <div className="ui-dialog-body">{children}</div>}
            {actions && <footer>{actions}</footer>}
            {/* Last, so that the focus begins at what the dialog is for. */}
            {!isQuestion && (
              <Radix.Close asChild>
                <IconButton className="ui-dialog-close" label="Close" icon={<X />} size="small" />
              </Radix.Close>
            )}
          </Radix.Content>
        </Radix.Overlay>
      </Radix.Portal>
    </Radix.Root>
  )
}

/** Makes a button of the dialog close it. */
export const DialogClose = ({ children }: { children: ReactElement }) => (
  <Radix.Close asChild>{children}</Radix.Close>
)
