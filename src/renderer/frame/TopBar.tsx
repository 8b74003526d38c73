import { ChevronLeft, ChevronRight, PanelLeft, SquarePen } from 'lucide-react'
import { useStore } from 'zustand'
import { IconButton, Slot } from '../ui'
import { ApplicationMenuButton } from './ApplicationMenuButton'
import { shortcut } from './navigation/shortcutNames'
import { useChatTitle } from './useWindowContext'
import { useActiveProject, useWorkbench } from './workbench/useWorkbench'

interface TopBarProps {
  isSidebarOpen: boolean
  onToggleSidebar: () => void
}

export function TopBar({ isSidebarOpen, onToggleSidebar }: TopBarProps) {
  const { chats, navigation, slots } = useWorkbench()
  const canGoBack = useStore(navigation.state, ({ back }) => back.length > 0)
  const canGoForward = useStore(navigation.state, ({ forward }) => forward.length > 0)
  const project = useActiveProject()
  const title = useChatTitle()
  return (
    <header className="frame-top-bar">
      <IconButton
        label="Toggle sidebar"
        shortcut={shortcut('B')}
        icon={<PanelLeft />}
        pressed={isSidebarOpen}
        tooltipSide="bottom"
        onClick={onToggleSidebar}
      />
      <IconButton
        label="Back"
        shortcut={shortcut('[')}
        icon={<ChevronLeft />}
        disabled={!canGoBack}
        tooltipSide="bottom"
        onClick={navigation.goBack}
      />
      <IconButton
        label="Forward"
        shortcut={shortcut(']')}
        icon={<ChevronRight />}
        disabled={!canGoForward}
        tooltipSide="bottom"
        onClick={navigation.goForward}
      />
      <h1>
        <span>{title || project?.name}</span>
        {title && <small>{project?.name}</small>}
      </h1>
      <Slot items={slots.topBarItems} />
      <IconButton
        label="New chat"
        shortcut={shortcut('T')}
        icon={<SquarePen />}
        disabled={!project}
        tooltipSide="bottom"
        onClick={() => project && chats.newChat(project.id)}
      />
      <ApplicationMenuButton />
    </header>
  )
}
