import { useEffect } from 'react'
import { WidthHandle } from '../WidthHandle'
import { useWorkbench } from '../workbench/useWorkbench'
import { Sidebar } from './Sidebar'
import { SidebarDrawer } from './SidebarDrawer'
import { sidebarTreeOf } from './sidebarTree'
import type { SidebarState } from './useSidebar'

/** Holds the sidebar: beside the main view where there is room, and over it where there isn't. */
export function SidebarShell({ isNarrow, isOpen, setOpen, width, setWidth }: SidebarState) {
  const workbench = useWorkbench()
  useEffect(() => sidebarTreeOf(workbench).followPlace(), [workbench])
  const isDocked = isOpen && !isNarrow

  return (
    <aside
      className="sidebar-shell"
      aria-label="Sidebar"
      data-part="workspace-nav"
      data-sidebar-state={isDocked ? 'open' : 'closed'}
      aria-hidden={!isDocked}
      inert={!isDocked}
    >
      {isNarrow ? (
        <SidebarDrawer open={isOpen} onOpenChange={setOpen}>
          <Sidebar />
        </SidebarDrawer>
      ) : (
        <Sidebar />
      )}
      <WidthHandle
        label="Sidebar width"
        className="frame-sidebar-handle"
        width={width}
        outwards={outwards}
        onChange={setWidth}
      />
    </aside>
  )
}

/** The direction in which the sidebar grows. */
const outwards = () => (document.documentElement.dataset.ifWorkspaceNavSide === 'right' ? -1 : 1)
