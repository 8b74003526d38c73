import type { ComponentProps, ReactNode } from 'react'
import './button.css'

export interface ButtonProps extends ComponentProps<'button'> {
  /** A screen has one primary button. A quiet one has no ground until the pointer comes. */
  look?: 'plain' | 'primary' | 'quiet' | 'danger'
  size?: 'small' | 'medium' | 'large'
  icon?: ReactNode
  /** Its work is running: it takes no press, but keeps the focus. */
  busy?: boolean
  /** What it says meanwhile, such as "Saving…". The button is as wide as the longer of the two. */
  busyLabel?: string
}

export function Button({
  look = 'plain',
  size = 'medium',
  icon,
  busy = false,
  busyLabel,
  className = '',
  onClick,
  children,
  ...rest
}: ButtonProps) {
  const showsBusyLabel = busy && busyLabel !== undefined
  return (
    <button
      type="button"
      {...rest}
      className={`ui-press ui-button ${className}`}
      data-look={look}
      data-size={size}
      aria-busy={busy || undefined}
      aria-disabled={busy || rest['aria-disabled']}
      onClick={busy ? event => event.preventDefault() : onClick}
    >
      {icon}
      <span className="ui-button-labels">
        <span data-hidden={showsBusyLabel || undefined}>{children}</span>
        {busyLabel !== undefined && <span data-hidden={!showsBusyLabel || undefined}>{busyLabel}</span>}
      </span>
    </button>
  )
}
