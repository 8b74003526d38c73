import { CircleDot, GalleryVerticalEnd, LayoutGrid } from 'lucide-react'
import type { MainView } from '../mainView'
import { usePlace, useWorkbench } from '../workbench/useWorkbench'
import { Launcher } from './Launcher'
import { isOffered, offeredViews } from './offeredViews'
import { ViewsSwitcher } from './ViewsSwitcher'

/** The ways to the views that have no tab. Each appears with its view. */
export function Launchers() {
  const { dialogs, navigation, slots } = useWorkbench()
  const mainView = usePlace(place => place.mainView)
  const show = (view: MainView) => navigation.go({ mainView: view })
  const leadsTo = (view: MainView) => ({ active: mainView === view, onClick: () => show(view) })
  const views = offeredViews(slots)
  return (
    <>
      {isOffered(slots, 'apps') && (
        <Launcher label="Apps" icon={<LayoutGrid />} data-apps-launcher="true" {...leadsTo('apps')} />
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
          title="Orb (Cmd+Option+O). Option-click opens the Desktop Orb"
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
