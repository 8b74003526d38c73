import type { ComponentProps, ReactNode } from 'react'
import './button.css'
import { Tooltip, type TooltipProps } from './Tooltip'

export interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  /** Its name, for the tooltip and for who can't see the icon. */
  label: string
  icon: ReactNode
  /** Shown beside the label, such as "⌘K". */
  shortcut?: string
  look?: 'quiet' | 'primary'
  size?: 'small' | 'medium' | 'large'
  /** For a button that switches something on and off. */
  pressed?: boolean
  tooltipSide?: TooltipProps['side']
}

export function IconButton({
  label,
  icon,
  shortcut,
  look = 'quiet',
  size = 'medium',
  pressed,
  tooltipSide,
  className = '',
  ...rest
}: IconButtonProps) {
  return (
    <Tooltip label={label} shortcut={shortcut} side={tooltipSide}>
      <button
        type="button"
        {...rest}
        className={`ui-press ui-icon-button ${className}`}
        data-look={look}
        data-size={size}
        aria-label={label}
        aria-pressed={pressed}
      >
        {icon}
      </button>
    </Tooltip>
  )
}
