/** What a strip of tabs is made of: the window's own, and those of panels. */
import { Plus, X } from 'lucide-react'
import type { ComponentProps } from 'react'
import { IconButton, type IconButtonProps } from '../../ui'
import './tabs.css'

/** Holds the button that shows the tab, then a `PanelCloseTabButton`. */
export const PanelTab = ({ active, ...rest }: { active: boolean } & ComponentProps<'div'>) => (
  <div {...rest} className="frame-tab" data-active={active || undefined} />
)

export const PanelCloseTabButton = (button: ComponentProps<'button'>) => (
  <button type="button" aria-label="Close tab" {...button} className="frame-tab-close">
    <X />
  </button>
)

export const PanelNewTabButton = (button: Partial<IconButtonProps>) => (
  <IconButton label="New tab" icon={<Plus />} tooltipSide="bottom" {...button} className="frame-tab-new" />
)
