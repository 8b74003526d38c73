import { Tooltip as Radix } from 'radix-ui'
import { type ReactElement, useRef, useState } from 'react'
import { KeyCap } from './KeyCap'
import './tooltip.css'

export interface TooltipProps {
  label: string
  shortcut?: string
  side?: 'top' | 'right' | 'bottom' | 'left'
  /** One element that takes a ref and the events of a button. */
  children: ReactElement
}

/** Says more about a control, never what can't be learnt elsewhere: a finger and a screen reader don't hover. */
export function Tooltip({ label, shortcut, side = 'top', children }: TooltipProps) {
  const control = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  // Beside the menu that the control has opened, its name is in the way.
  const isUnfolded = () => control.current?.getAttribute('aria-expanded') === 'true'
  return (
    <Radix.Root open={isOpen} onOpenChange={open => setIsOpen(open && !isUnfolded())}>
      <Radix.Trigger
        asChild
        ref={control}
        onFocus={event => {
          // A closed menu has given the focus back, and the pointer is elsewhere.
          if (!event.currentTarget.matches(':focus-visible')) event.preventDefault()
        }}
      >
        {children}
      </Radix.Trigger>
      <Radix.Portal>
        <Radix.Content className="ui-tooltip" side={side} sideOffset={6} collisionPadding={8}>
          {label}
          {shortcut && <KeyCap>{shortcut}</KeyCap>}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  )
}

/** Stands once around the whole page: after one tooltip, its neighbours show at once. */
export const TooltipProvider = ({ children }: { children: React.ReactNode }) => (
  <Radix.Provider delayDuration={500} skipDelayDuration={200}>
    {children}
  </Radix.Provider>
)
