import { type KeyboardEvent, type PointerEvent, useEffect, useState } from 'react'
import { useWorkbench } from '../workbench/useWorkbench'
import { followPointer } from './followPointer'
import { Sidebar } from './Sidebar'
import { SidebarDrawer } from './SidebarDrawer'
import { sidebarTreeOf } from './sidebarTree'
import type { SidebarState } from './useSidebar'

const KEY_STEPS: Readonly<Record<string, number>> = { ArrowLeft: -16, ArrowRight: 16 }

/** Holds the sidebar: beside the main view where there is room, and over it where there isn't. */
export function SidebarShell({ isNarrow, isOpen, setOpen, width, setWidth }: SidebarState) {
  const workbench = useWorkbench()
  const [isResizing, setResizing] = useState(false)
  useEffect(() => sidebarTreeOf(workbench).followPlace(), [workbench])
  const isDocked = isOpen && !isNarrow

  function resize(press: PointerEvent): void {
    press.preventDefault()
    setResizing(true)
    followPointer(
      ({ clientX }) => setWidth(width + (clientX - press.clientX) * outwards()),
      () => setResizing(false),
    )
  }

  function resizeByKey({ key }: KeyboardEvent): void {
    if (KEY_STEPS[key]) setWidth(width + KEY_STEPS[key] * outwards())
  }

  return (
    <div
      className="sidebar-shell"
      data-part="workspace-nav"
      data-sidebar-state={isDocked ? 'open' : 'closed'}
      data-resizing={isResizing || undefined}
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
      <hr
        className="frame-sidebar-handle"
        aria-label="Sidebar width"
        aria-orientation="vertical"
        aria-valuenow={width}
        tabIndex={0}
        onPointerDown={resize}
        onKeyDown={resizeByKey}
      />
    </div>
  )
}

/** The direction in which the sidebar grows. */
const outwards = () => (document.documentElement.dataset.ifWorkspaceNavSide === 'right' ? -1 : 1)
