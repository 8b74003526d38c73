import { Tooltip as Radix } from 'radix-ui'
import { type ReactElement, useEffect, useState } from 'react'
import { KeyCap } from './KeyCap'
import './tooltip.css'

export interface TooltipProps {
  label: string
  shortcut?: string
  side?: 'top' | 'right' | 'bottom' | 'left'
  /** One element that takes a ref and the events of a button. */
  children: ReactElement<{ 'aria-expanded'?: unknown }>
}

/** Says more about a control, never what can't be learnt elsewhere: a finger and a screen reader don't hover. */
export function Tooltip({ label, shortcut, side = 'top', children }: TooltipProps) {
  const [isOpen, setIsOpen] = useState(false)
  // Beside the menu that the control opens, its name is in the way.
  const isUnfolded = children.props['aria-expanded'] === true
  useEffect(() => {
    if (isUnfolded) setIsOpen(false)
  }, [isUnfolded])
  return (
    <Radix.Root open={isOpen} onOpenChange={setIsOpen}>
      <Radix.Trigger
        asChild
        onFocus={event => {
          // A closed menu or the window has given the focus back: nobody stepped here to read about it.
          if (!event.relatedTarget) event.preventDefault()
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
