import type { ComponentProps } from 'react'
import './card.css'

/** One thing among others, set off by a hairline. Lists need no cards. */
export const Card = ({ className = '', ...rest }: ComponentProps<'section'>) => (
  <section {...rest} className={`ui-card ${className}`} />
)
