import { ScrollArea as Radix } from 'radix-ui'
import type { ComponentProps, Ref } from 'react'
import './scrollArea.css'

export interface ScrollAreaProps extends ComponentProps<'div'> {
  /** The element that scrolls. */
  viewportRef?: Ref<HTMLDivElement>
}

/** Scrolls what doesn't fit, under a thin bar that shows while it is of use. Its height comes from outside. */
export const ScrollArea = ({ viewportRef, className = '', children, dir: _, ...rest }: ScrollAreaProps) => (
  <Radix.Root {...rest} className={`ui-scroll-area ${className}`} scrollHideDelay={400}>
    <Radix.Viewport ref={viewportRef} className="ui-scroll-viewport">
      {children}
    </Radix.Viewport>
    <Radix.Scrollbar className="ui-scrollbar" orientation="vertical">
      <Radix.Thumb className="ui-scroll-thumb" />
    </Radix.Scrollbar>
    <Radix.Scrollbar className="ui-scrollbar" orientation="horizontal">
      <Radix.Thumb className="ui-scroll-thumb" />
    </Radix.Scrollbar>
  </Radix.Root>
)
