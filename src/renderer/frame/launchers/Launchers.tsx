import { CircleDot, GalleryVerticalEnd, LayoutGrid } from 'lucide-react'
import { appsNavigationOf } from '../../apps/navigation/useAppsNavigation'
import type { MainView } from '../mainView'
import { chordName } from '../navigation/shortcutNames'
import { useActiveProject, usePlace, useWorkbench } from '../workbench/useWorkbench'
import { Launcher } from './Launcher'
import { isOffered, offeredViews } from './offeredViews'
import { ViewsSwitcher } from './ViewsSwitcher'

/** The ways to the views that have no tab. Each appears with its view. */
export function Launchers() {
  const workbench = useWorkbench()
  const { dialogs, navigation, slots } = workbench
  const projectPath = useActiveProject()?.path ?? ''
  const mainView = usePlace(place => place.mainView)
  const show = (view: MainView) => navigation.go({ mainView: view })
  const leadsTo = (view: MainView) => ({ active: mainView === view, onClick: () => show(view) })
  const views = offeredViews(slots)
  return (
    <>
      {isOffered(slots, 'apps') && (
        <Launcher
          label="Apps"
          icon={<LayoutGrid />}
          data-apps-launcher="true"
          {...leadsTo('apps')}
          // From an open app, a second press leads back to all of them.
          onClick={() =>
            mainView === 'apps' ? appsNavigationOf(workbench).navigate(projectPath, true, null) : show('apps')
          }
        />
      )}
      {isOffered(slots, 'feed') && (
        <Launcher
          label="Element"
          icon={<GalleryVerticalEnd />}
          data-feed-launcher="true"
          {...leadsTo('feed')}
        />
      )}
      {isOffered(slots, 'gmOrb') && (
        <Launcher
          label="Orb"
          title={`Orb (${chordName('Cmd+Option+O')}). ${chordName('Option')}-click opens the Desktop Orb`}
          icon={<CircleDot />}
          data-orb-launcher="true"
          active={mainView === 'gmOrb'}
          onClick={({ altKey }) => (altKey ? dialogs.open('desktopOrb') : show('gmOrb'))}
        />
      )}
      {views.length > 1 && <ViewsSwitcher entries={views} current={mainView} onPick={show} />}
    </>
  )
}
