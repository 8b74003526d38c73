import { Slot, useStableCallback } from '../ui'
import { ViewErrorBoundary } from './failures/ViewErrorBoundary'
import './frame.css'
import { useChromeShortcuts } from './navigation/useChromeShortcuts'
import { Sidebar } from './sidebar/Sidebar'
import { SidebarDrawer } from './sidebar/SidebarDrawer'
import { useSidebar } from './sidebar/useSidebar'
import { useViewsAhead } from './slots/useViewsAhead'
import { TopBar } from './TopBar'
import { useFreshLists } from './useFreshLists'
import { useWindowContext } from './useWindowContext'
import { usePlace, useWorkbench } from './workbench/useWorkbench'

/** What every window draws around its screens. */
export function Frame() {
  const { slots } = useWorkbench()
  const view = usePlace(place => place.mainView)
  const View = slots.views.get(view)
  const { isNarrow, isOpen, setOpen } = useSidebar()
  const toggleSidebar = useStableCallback(() => setOpen(!isOpen))
  useFreshLists()
  useWindowContext()
  useViewsAhead()
  useChromeShortcuts(toggleSidebar)
  return (
    <div className="frame">
      <TopBar isSidebarOpen={isOpen} onToggleSidebar={toggleSidebar} />
      {isNarrow ? (
        <SidebarDrawer open={isOpen} onOpenChange={setOpen}>
          <Sidebar onArrive={() => setOpen(false)} />
        </SidebarDrawer>
      ) : (
        <aside className="frame-sidebar" data-part="workspace-nav" hidden={!isOpen}>
          <Sidebar onArrive={() => {}} />
        </aside>
      )}
      <main>
        <ViewErrorBoundary view={view}>{View && <View />}</ViewErrorBoundary>
      </main>
      <Slot items={slots.overlays} />
    </div>
  )
}
