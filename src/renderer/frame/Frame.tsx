import { Suspense } from 'react'
import { useStableCallback } from '../ui'
import { ViewErrorBoundary } from './failures/ViewErrorBoundary'
import './frame.css'
import { mainViews } from './mainViews'
import { useChromeShortcuts } from './navigation/useChromeShortcuts'
import { Sidebar } from './sidebar/Sidebar'
import { SidebarDrawer } from './sidebar/SidebarDrawer'
import { useSidebar } from './sidebar/useSidebar'
import { TopBar } from './TopBar'
import { UpdatePrompt } from './update/UpdatePrompt'
import { useLookOfEngine } from './useLookOfEngine'
import { useWindowContext } from './useWindowContext'
import { usePlace, useWorkbench } from './useWorkbench'

/** What every window draws around its screens. */
export function Frame() {
  const { updatePrompt } = useWorkbench()
  const view = usePlace(place => place.mainView)
  const View = mainViews[view]
  const { isNarrow, isOpen, setOpen } = useSidebar()
  const toggleSidebar = useStableCallback(() => setOpen(!isOpen))
  useWindowContext()
  useLookOfEngine()
  useChromeShortcuts(toggleSidebar)
  return (
    <div className="frame">
      <TopBar isSidebarOpen={isOpen} onToggleSidebar={toggleSidebar} />
      {isNarrow ? (
        <SidebarDrawer open={isOpen} onOpenChange={setOpen}>
          <Sidebar onArrive={() => setOpen(false)} />
        </SidebarDrawer>
      ) : (
        isOpen && (
          <aside className="sidebar" data-part="workspace-nav">
            <Sidebar onArrive={() => {}} />
          </aside>
        )
      )}
      <main>
        <ViewErrorBoundary view={view}>
          <Suspense>{View && <View />}</Suspense>
        </ViewErrorBoundary>
      </main>
      <UpdatePrompt prompt={updatePrompt} onOpenSettings={() => {}} />
    </div>
  )
}
