import { type CSSProperties, memo, useEffect, useRef } from 'react'
import { useStableCallback } from '../ui'
import { ChatStatusProvider } from './chatStatus/chatStatus'
import { ViewErrorBoundary } from './failures/ViewErrorBoundary'
import './frame.css'
import { useChromeShortcuts } from './navigation/useChromeShortcuts'
import { SidePanels } from './panels/SidePanels'
import { SidebarShell } from './sidebar/SidebarShell'
import { useSidebar } from './sidebar/useSidebar'
import { useViewsAhead } from './slots/useViewsAhead'
import { TopBar } from './TopBar'
import { useFreshLists } from './useFreshLists'
import { useWindowContext } from './useWindowContext'
import { usePlace, useWorkbench } from './workbench/useWorkbench'

/** What every window draws around its screens. */
export function Frame() {
  const sidebar = useSidebar()
  const toggleSidebar = useStableCallback(() => sidebar.setOpen(!sidebar.isOpen))
  useFreshLists()
  useWindowContext()
  useViewsAhead()
  useChromeShortcuts(toggleSidebar)
  return (
    <ChatStatusProvider>
      <div
        className="frame"
        data-sidebar-docked={(sidebar.isOpen && !sidebar.isNarrow) || undefined}
        style={{ '--sidebar-width': `${sidebar.width}px` } as CSSProperties}
      >
        <TopBar isSidebarOpen={sidebar.isOpen} onToggleSidebar={toggleSidebar} />
        <SidebarShell {...sidebar} />
        <Sheet />
      </div>
    </ChatStatusProvider>
  )
}

const Sheet = memo(function Sheet() {
  const view = usePlace(place => place.mainView)
  const threadId = usePlace(place => place.threadId)
  const View = useWorkbench().slots.views.get(view)
  const sheet = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: where several panels leave no room, the person sees where they went
  useEffect(() => void sheet.current!.scrollTo({ left: 0 }), [view, threadId])
  return (
    <div ref={sheet} className="frame-sheet">
      <main>
        <ViewErrorBoundary view={view} subject={threadId}>
          {View && <View />}
        </ViewErrorBoundary>
      </main>
      <SidePanels />
    </div>
  )
})
