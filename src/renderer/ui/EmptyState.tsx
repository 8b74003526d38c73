import type { ReactNode } from 'react'
import './emptyState.css'

export interface EmptyStateProps {
  icon?: ReactNode
  title: string
  /** Why there is nothing, and what to do next. */
  children?: ReactNode
  action?: ReactNode
  /** Something went wrong: a screen reader is told at once. */
  isFailure?: boolean
}

/** In place of a list or a screen that has nothing to show, or couldn't get it. */
export const EmptyState = ({ icon, title, children, action, isFailure }: EmptyStateProps) => (
  <div className="ui-empty-state" role={isFailure ? 'alert' : undefined}>
    {icon}
    <strong>{title}</strong>
    {children && <p>{children}</p>}
    {action}
  </div>
)
