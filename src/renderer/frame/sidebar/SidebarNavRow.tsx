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
  /** It leads nowhere else, yet what it shows lies under the list of a narrow window. */
  uncovers?: boolean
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
  uncovers,
  onClick,
}: SidebarNavRowProps) => (
  <div className={`frame-row ${active ? 'sidebar-row-active' : ''}`}>
    <button
      type="button"
      className="frame-row-main"
      data-sidebar-nav={navKey}
      data-uncovers={uncovers || undefined}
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
