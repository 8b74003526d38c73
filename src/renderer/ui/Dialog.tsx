import { X } from 'lucide-react'
import { Dialog as Radix } from 'radix-ui'
import { type ReactElement, type ReactNode, type RefObject, useRef } from 'react'
import './dialog.css'
import './float.css'
import { IconButton } from './IconButton'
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
  /** Not the person has opened it, and they may be typing: it takes no key until they pause, and never a letter. */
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
  // Dialogs open from menus, keys and messages, so Radix doesn't know what had the focus before.
  const opener = useRef<HTMLElement | null>(null)
  const stopYielding = useRef<() => void>(undefined)

  function onOpen(event: Event): void {
    const dialog = event.target as HTMLElement
    opener.current = focusToReturnTo()
    if (isUnasked) {
      event.preventDefault()
      stopYielding.current = yieldToTyping({
        dialog,
        opener: () => opener.current,
        takeFocus() {
          if (!dialog.contains(document.activeElement)) opener.current = focusToReturnTo()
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
    opener.current?.focus()
  }

  return (
    <Radix.Root open={open} onOpenChange={onOpenChange}>
      <Radix.Portal>
        <Radix.Overlay className="ui-dialog-scrim">
          <Radix.Content
            className={`ui-float ui-dialog ${className}`}
            aria-label={label}
            data-size={size}
            role={isQuestion ? 'alertdialog' : 'dialog'}
            aria-modal="true"
            {...(!description && { 'aria-describedby': undefined })}
            onOpenAutoFocus={onOpen}
            onCloseAutoFocus={onClose}
            onPointerDownOutside={event => isQuestion && event.preventDefault()}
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

/** What has the focus or, when that is an entry of a menu, which is about to go, the button that opened the menu. */
function focusToReturnTo(): HTMLElement | null {
  let focused = document.activeElement
  for (let menu = focused?.closest('[role="menu"]'); menu; menu = focused?.closest('[role="menu"]'))
    focused = document.getElementById(menu.getAttribute('aria-labelledby') ?? '')
  return focused instanceof HTMLElement ? focused : null
}

/** Makes a button of the dialog close it. */
export const DialogClose = ({ children }: { children: ReactElement }) => (
  <Radix.Close asChild>{children}</Radix.Close>
)
