import { ChevronRight } from 'lucide-react'
import { Collapsible } from 'radix-ui'
import type { ReactNode } from 'react'
import './disclosure.css'

export interface DisclosureProps {
  /** What is always there; pressing it shows the rest. */
  heading: ReactNode
  open?: boolean
  defaultOpen?: boolean
  onOpenChange?: (open: boolean) => void
  className?: string
  children: ReactNode
}

export const Disclosure = ({ heading, className = '', children, ...state }: DisclosureProps) => (
  <Collapsible.Root {...state} className={`ui-disclosure ${className}`}>
    <Collapsible.Trigger className="ui-disclosure-heading">
      <ChevronRight />
      {heading}
    </Collapsible.Trigger>
    <Collapsible.Content className="ui-disclosure-body">{children}</Collapsible.Content>
  </Collapsible.Root>
)
