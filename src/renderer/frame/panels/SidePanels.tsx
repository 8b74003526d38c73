import { useEffect, useRef, useState } from 'react'
import { returnFocus } from '../../ui/returnFocus'
import { ViewErrorBoundary } from '../failures/ViewErrorBoundary'
import type { SidePanel } from '../slots/contribution'
import { WidthHandle } from '../WidthHandle'
import { usePlace, useWorkbench } from '../workbench/useWorkbench'
import { useFittedPanelWidth } from './horizontalFitStore'

/** The open panels, beside the main view. */
export function SidePanels() {
  const { slots } = useWorkbench()
  const open = usePlace(place => place.panels)
  return slots.panels.map(panel => <Panel key={panel.id} {...panel} isOpen={open.includes(panel.id)} />)
}

function Panel({ isOpen, ...panel }: SidePanel & { isOpen: boolean }) {
  const { id, title, chosenWidth, staysMounted, Content } = panel
  const { min } = panel.width
  const { panels } = useWorkbench()
  const [preferred, setPreferred] = useState(() => chosenWidth?.read() ?? panel.width.preferred)
  const width = useFittedPanelWidth(id, preferred, min, isOpen)
  const [isKept, setKept] = useState(false)
  if (isOpen && staysMounted && !isKept) setKept(true)
  const panelRef = useRef<HTMLElement>(null)
  useEffect(() => {
    if (!isOpen) return
    panelRef.current!.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    return goOnWritingElsewhere
  }, [isOpen])
  if (!isOpen && !isKept) return null
  return (
    <aside ref={panelRef} className="frame-panel" aria-label={title} style={{ width }} hidden={!isOpen}>
      <ViewErrorBoundary view={id}>
        <Content onClose={() => panels.close(id)} />
      </ViewErrorBoundary>
      {chosenWidth && (
        <WidthHandle
          label={`${title} width`}
          className="frame-panel-handle"
          width={width}
          outwards={() => -1}
          onChange={wanted => {
            const chosen = Math.round(Math.min(chosenWidth.max, Math.max(min, wanted)))
            setPreferred(chosen)
            chosenWidth.write(chosen)
          }}
        />
      )}
    </aside>
  )
}

/** The focus of a panel that closes goes back to what had it before. */
function goOnWritingElsewhere(): void {
  const focused = document.activeElement
  // A mounted panel still has the focus for a moment.
  if (focused instanceof HTMLElement && focused.closest('.frame-panel[hidden]')) focused.blur()
  returnFocus()
}
