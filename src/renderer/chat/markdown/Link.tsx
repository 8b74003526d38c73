import type { ReactNode } from 'react'
import { leadsSomewhere } from './links/linkTargets'

interface LinkProps {
  href?: string
  title?: string
  children?: ReactNode
}

/** What nothing could open is no link, only its words. */
export const Link = ({ href = '', title, children }: LinkProps) =>
  leadsSomewhere(href) ? (
    <a href={href} title={title}>
      {children}
    </a>
  ) : (
    <span title={title || href || undefined}>{children}</span>
  )
