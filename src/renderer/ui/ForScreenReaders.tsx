import type { HTMLAttributes } from 'react'
import './forScreenReaders.css'

interface ForScreenReadersProps extends HTMLAttributes<HTMLElement> {
  as?: 'span' | 'div' | 'h1'
}

/** Words that are heard and not seen, such as the heading of a view that shows by itself what it is. */
export const ForScreenReaders = ({ as: Element = 'span', ...rest }: ForScreenReadersProps) => (
  <Element {...rest} className="ui-for-screen-readers" />
)
