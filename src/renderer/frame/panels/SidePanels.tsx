import { ViewErrorBoundary } from '../failures/ViewErrorBoundary'
import type { SidePanel } from '../slots/contribution'
import { usePlace, useWorkbench } from '../workbench/useWorkbench'
import { useFittedPanelWidth } from './horizontalFitStore'

/** The open panels, beside the main view. */
export function SidePanels() {
  const { slots } = useWorkbench()
  const open = usePlace(place => place.panels)
  return slots.panels.filter(({ id }) => open.includes(id)).map(panel => <Panel key={panel.id} {...panel} />)
}

function Panel({ id, title, width: { preferred, min }, Content }: SidePanel) {
  const { panels } = useWorkbench()
  const width = useFittedPanelWidth(id, preferred, min)
  return (
    <aside className="frame-panel" aria-label={title} style={{ width }}>
      <ViewErrorBoundary view={id}>
        <Content onClose={() => panels.close(id)} />
      </ViewErrorBoundary>
    </aside>
  )
}
