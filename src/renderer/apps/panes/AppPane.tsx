import { X } from 'lucide-react'
import { useEffect } from 'react'
import { useStore } from 'zustand'
import { useActiveProject, usePlace, useWorkbench } from '../../frame'
import { IconButton } from '../../ui'
import { appsNavigationOf } from '../navigation/useAppsNavigation'
import './appPane.css'

/** The Apps view beside a chat. Agents can see and use only the part below the header. */
export function AppPane({ onClose }: { onClose: () => void }) {
  const workbench = useWorkbench()
  const path = useActiveProject()?.path ?? ''
  const slug = useStore(appsNavigationOf(workbench).state, places => places[path]?.slug ?? '')
  const AppsView = workbench.slots.views.get('apps')
  const isMainView = usePlace(place => place.mainView === 'apps')
  // Closes the pane, as both would show the same app.
  useEffect(() => {
    if (isMainView) onClose()
  }, [isMainView, onClose])
  return (
    <div className="apps-pane">
      <header>
        <h2>Apps</h2>
        <small>This chat’s agent can work them</small>
        <IconButton label="Close app pane" icon={<X />} size="small" onClick={onClose} />
      </header>
      <div data-app-pane-slug={slug}>{AppsView && <AppsView />}</div>
    </div>
  )
}
