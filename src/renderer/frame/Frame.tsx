import { Suspense } from 'react'
import { useStableCallback } from '../ui'
import { ViewErrorBoundary } from './failures/ViewErrorBoundary'
import './frame.css'
import { mainScreens } from './mainScreens'
import { useChromeShortcuts } from './navigation/useChromeShortcuts'
import { Overlays } from './Overlays'
import { Sidebar } from './sidebar/Sidebar'
import { SidebarDrawer } from './sidebar/SidebarDrawer'
import { useSidebar } from './sidebar/useSidebar'
import { TopBar } from './TopBar'
import { useFreshLists } from './useFreshLists'
import { useWindowContext } from './useWindowContext'
import { usePlace } from './workbench/useWorkbench'

/** What every window draws around its screens. */
export function Frame() {
  const view = usePlace(place => place.mainView)
  const View = mainScreens[view]
  const { isNarrow, isOpen, setOpen } = useSidebar()
  const toggleSidebar = useStableCallback(() => setOpen(!isOpen))
  useFreshLists()
  useWindowContext()
  useChromeShortcuts(toggleSidebar)
  return (
    <div className="frame">
      <TopBar isSidebarOpen={isOpen} onToggleSidebar={toggleSidebar} />
      {isNarrow ? (
        <SidebarDrawer open={isOpen} onOpenChange={setOpen}>
          <Sidebar onArrive={() => setOpen(false)} />
        </SidebarDrawer>
      ) : (
        <aside className="sidebar" data-part="workspace-nav" hidden={!isOpen}>
          <Sidebar onArrive={() => {}} />
        </aside>
      )}
      <main>
        <ViewErrorBoundary view={view}>
          <Suspense>{View && <View />}</Suspense>
        </ViewErrorBoundary>
      </main>
      <Overlays />
    </div>
  )
}
