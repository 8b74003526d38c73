/** What a strip of tabs is made of: the window's own, and those of panels. */
import { Plus, X } from 'lucide-react'
import { type ComponentProps, useEffect, useRef } from 'react'
import { IconButton, type IconButtonProps } from '../../ui'
import './tabs.css'

/**
 * Holds the button that shows the tab, then a `PanelCloseTabButton`. The active tab stays in sight, also in a strip that
 * becomes narrower.
 */
export function PanelTab({ active, ...rest }: { active: boolean } & Omit<ComponentProps<'div'>, 'ref'>) {
  const tab = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const { current } = tab
    if (!active || !current) return
    const sizes = new ResizeObserver(() => current.scrollIntoView({ block: 'nearest' }))
    sizes.observe(current.parentElement!)
    return () => sizes.disconnect()
  }, [active])
  return <div {...rest} ref={tab} className="frame-tab" data-active={active || undefined} />
}

export const PanelCloseTabButton = (button: ComponentProps<'button'>) => (
  <button type="button" aria-label="Close tab" {...button} className="frame-tab-close">
    <X />
  </button>
)

export const PanelNewTabButton = (button: Partial<IconButtonProps>) => (
  <IconButton label="New tab" icon={<Plus />} tooltipSide="bottom" {...button} className="frame-tab-new" />
)
