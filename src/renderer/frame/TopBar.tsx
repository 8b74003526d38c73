import { ChevronLeft, ChevronRight, PanelLeft, Search } from 'lucide-react'
import type { SyntheticEvent } from 'react'
import { useStore } from 'zustand'
import { IconButton, Slot } from '../ui'
import { ApplicationMenuButton } from './ApplicationMenuButton'
import { shortcut } from './navigation/shortcutNames'
import { TabStrip } from './tabs/TabStrip'
import { useWorkbench } from './workbench/useWorkbench'
import { useIsDialogOpen } from './workbench/whileOpen'

interface TopBarProps {
  isSidebarOpen: boolean
  onToggleSidebar: () => void
}

export function TopBar({ isSidebarOpen, onToggleSidebar }: TopBarProps) {
  const { dialogs, navigation, slots } = useWorkbench()
  const canGoBack = useStore(navigation.state, ({ back }) => back.length > 0)
  const canGoForward = useStore(navigation.state, ({ forward }) => forward.length > 0)
  const isPaletteOpen = useIsDialogOpen('palette')

  /** On the press itself, and without taking the focus from whoever is typing. */
  function toggleSidebar(event: SyntheticEvent): void {
    event.preventDefault()
    onToggleSidebar()
  }

  return (
    <header className="frame-top-bar">
      <div className="frame-top-bar-start">
        <IconButton
          label="Toggle sidebar"
          shortcut={shortcut('B')}
          icon={<PanelLeft />}
          pressed={isSidebarOpen}
          tooltipSide="bottom"
          onMouseDown={event => event.button === 0 && toggleSidebar(event)}
          onKeyDown={event => ['Enter', ' '].includes(event.key) && toggleSidebar(event)}
        />
        <IconButton
          label="Open command palette"
          shortcut={shortcut('K')}
          icon={<Search />}
          pressed={isPaletteOpen}
          tooltipSide="bottom"
          onClick={() => dialogs.open('palette')}
        />
        <IconButton
          className="frame-back"
          label="Back"
          shortcut={shortcut('[')}
          icon={<ChevronLeft />}
          disabled={!canGoBack}
          tooltipSide="bottom"
          onClick={navigation.goBack}
        />
        <IconButton
          className="frame-forward"
          label="Forward"
          shortcut={shortcut(']')}
          icon={<ChevronRight />}
          disabled={!canGoForward}
          tooltipSide="bottom"
          onClick={navigation.goForward}
        />
      </div>
      <TabStrip />
      <div className="frame-top-bar-items">
        <Slot items={slots.topBarItems} />
      </div>
      <ApplicationMenuButton />
    </header>
  )
}
