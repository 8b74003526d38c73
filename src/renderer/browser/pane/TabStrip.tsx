import { ShieldQuestion } from 'lucide-react'
import type { DragEvent } from 'react'
import { PanelCloseTabButton, PanelNewTabButton, PanelTab, shortcut } from '../../frame'
import { GlobeIcon, SpeakerIcon } from '../browserIcons'
import { titleOf } from '../model/addresses'
import { isPdf, type Pane, type StripTab } from '../model/pane'

const DRAGGED_TAB = 'application/x-browser-tab'

export function TabStrip({
  pane,
  tabs,
  activeId,
  askingIds,
}: {
  pane: Pane
  tabs: StripTab[]
  activeId?: StripTab['id']
  /** Tabs with a question, which is visible only when they are in front. */
  askingIds: readonly StripTab['id'][]
}) {
  return (
    <>
      <nav className="browser-tabs" aria-label="Browser tabs">
        {tabs.map((tab, index) => (
          <Entry
            key={tab.id}
            pane={pane}
            tab={tab}
            index={index}
            isActive={tab.id === activeId}
            isAsking={askingIds.includes(tab.id)}
          />
        ))}
      </nav>
      <PanelNewTabButton label="New browser tab" shortcut={shortcut('T')} onClick={pane.newTab} />
    </>
  )
}

function Entry({
  pane,
  tab,
  index,
  isActive,
  isAsking,
}: {
  pane: Pane
  tab: StripTab
  index: number
  isActive: boolean
  isAsking: boolean
}) {
  const web = isPdf(tab) ? undefined : tab
  const title = isPdf(tab) ? tab.fileName : titleOf(tab)
  const mark = !web ? 'PDF' : web.loading ? <i className="browser-pulse" /> : <GlobeIcon />
  const muteLabel = web?.muted ? 'Unmute tab' : 'Mute tab'

  function drop(event: DragEvent): void {
    event.preventDefault()
    const dragged = Number(event.dataTransfer.getData(DRAGGED_TAB))
    if (web && dragged) void pane.attempt(pane.bridge.browserMoveTab(dragged, index))
  }

  return (
    <PanelTab
      active={isActive}
      draggable={web !== undefined}
      onDragStart={({ dataTransfer }) => dataTransfer.setData(DRAGGED_TAB, String(tab.id))}
      onDragOver={event => event.preventDefault()}
      onDrop={drop}
      // Otherwise, the middle button would start scrolling the strip.
      onMouseDown={event => event.button === 1 && event.preventDefault()}
      onAuxClick={({ button }) => button === 1 && pane.close(tab)}
    >
      <button
        type="button"
        aria-pressed={isActive}
        title={isAsking ? `${title} is waiting for your answer` : title}
        onClick={() => pane.select(tab)}
      >
        <span className="browser-tab-mark" data-asking={isAsking || undefined}>
          {isAsking ? <ShieldQuestion size={14} /> : mark}
        </span>
        <span>{title}</span>
      </button>
      {(web?.audible || web?.muted) && (
        <button
          type="button"
          className="browser-tab-sound"
          tabIndex={-1}
          aria-label={muteLabel}
          title={muteLabel}
          // If this fails, the next state shows that.
          onClick={() => pane.bridge.browserSetMuted(web.id, !web.muted).catch(() => {})}
        >
          <SpeakerIcon muted={web.muted} />
        </button>
      )}
      <PanelCloseTabButton
        aria-label={`Close ${title}`}
        tabIndex={isActive ? 0 : -1}
        onClick={() => pane.close(tab)}
      />
    </PanelTab>
  )
}
