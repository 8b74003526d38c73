import type { ReactNode } from 'react'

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
      aria-description={badge === undefined ? undefined : String(badge)}
      aria-current={active ? 'page' : undefined}
      disabled={disabled}
      onClick={onClick}
    >
      {icon}
      <span className="frame-row-label">{label}</span>
      {/* Printed by the styles: what is seen of a name has to be heard in it, and these are no part of it. */}
      {shortcut && <kbd data-key={shortcut} />}
      {badge !== undefined && <span className="frame-row-badge" data-badge={badge} />}
    </button>
  </div>
)
