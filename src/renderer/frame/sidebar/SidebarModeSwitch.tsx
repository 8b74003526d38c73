import type { SidebarTreeState } from './sidebarTree'

export interface SidebarModeSwitchProps extends Pick<SidebarTreeState, 'mode'> {
  onShowRoster: () => void
  onShowChats: () => void
}

export function SidebarModeSwitch({ mode, onShowRoster, onShowChats }: SidebarModeSwitchProps) {
  const tab = (own: typeof mode, label: string, show: () => void) => (
    <button
      type="button"
      role="tab"
      data-sidebar-mode={own}
      aria-selected={own === mode}
      onClick={own === mode ? undefined : show}
    >
      {label}
    </button>
  )
  return (
    <div className="frame-sidebar-modes" role="tablist" aria-label="Sidebar">
      {tab('roster', 'Roster', onShowRoster)}
      {tab('chats', 'Chats', onShowChats)}
    </div>
  )
}
