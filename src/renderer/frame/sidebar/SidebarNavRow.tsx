import type { ReactNode } from 'react'
import { KeyCap } from '../../ui'

export interface SidebarNavRowProps {
  icon: ReactNode
  label: string
  navKey: string
  shortcut?: string
  badge?: string | number
  active?: boolean
  disabled?: boolean
  onClick: () => void
}

export const SidebarNavRow = ({
  icon,
  label,
  navKey,
  shortcut,
  badge,
  active,
  disabled,
  onClick,
}: SidebarNavRowProps) => (
  <div className={`frame-row ${active ? 'sidebar-row-active' : ''}`}>
    <button
      type="button"
      className="frame-row-main"
      data-sidebar-nav={navKey}
      title={shortcut ? `${label} · ${shortcut}` : label}
      aria-label={label}
      aria-current={active ? 'page' : undefined}
      disabled={disabled}
      onClick={onClick}
    >
      {icon}
      <span className="frame-row-label">{label}</span>
      {shortcut && <KeyCap>{shortcut}</KeyCap>}
      {badge !== undefined && <span className="frame-row-badge">{badge}</span>}
    </button>
  </div>
)
