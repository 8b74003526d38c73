import { Popover } from 'radix-ui'
import type { ReactNode } from 'react'
import '../../../ui/float.css'

interface Props {
  /** The surface, whose scrolling it follows. */
  root: HTMLElement
  rectangle: () => DOMRect
  side: 'top' | 'bottom'
  align: 'start' | 'center' | 'end'
  label: string
  /** A dialog by default. */
  role?: 'toolbar'
  className: string
  onEscape: () => void
  children: ReactNode
}

/** Floats at a place in the text. It never takes the focus, so the selection stays and typing goes on. */
export function Floating({ root, rectangle, label, className, onEscape, children, ...placing }: Props) {
  const anchor = { getBoundingClientRect: rectangle, contextElement: root }
  const prevent = (event: { preventDefault(): void }) => event.preventDefault()
  return (
    <Popover.Root open>
      <Popover.Anchor virtualRef={{ current: anchor }} />
      <Popover.Portal>
        <Popover.Content
          {...placing}
          className={`ui-float ${className}`}
          aria-label={label}
          sideOffset={6}
          collisionPadding={8}
          hideWhenDetached
          onOpenAutoFocus={prevent}
          onCloseAutoFocus={prevent}
          onMouseDown={prevent}
          onEscapeKeyDown={event => {
            event.preventDefault()
            onEscape()
          }}
          data-native-page-overlay=""
        >
          {children}
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  )
}
