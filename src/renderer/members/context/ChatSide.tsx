import { useStore } from 'zustand'
import { useWorkbench } from '../../frame'
import { lazyView } from '../../ui'
import type { OwnedChat } from '../room/forOwnedChats'
import { isDashboardOpen, teamScreenOf } from '../teamScreen'
import './context.css'
import { FeatureDeskPanel } from './FeatureDeskPanel'
import { openDeskFile } from './openDeskFile'
import { useDesk } from './useDesk'

const TeammateDashboard = lazyView(
  async () => (await import('../dashboard/TeammateDashboard')).TeammateDashboard,
)

export function ChatSide(chat: OwnedChat) {
  const isOpen = useStore(teamScreenOf(useWorkbench()).state, isDashboardOpen)
  if (!chat.teamMember) return <FeatureSide {...chat} />
  return (
    isOpen && <TeammateDashboard key={chat.teamMember} projectId={chat.projectId} slug={chat.teamMember} />
  )
}

function FeatureSide(chat: OwnedChat) {
  const workbench = useWorkbench()
  return (
    <FeatureDeskPanel
      {...useDesk(chat)}
      activeThreadId={chat.threadId}
      onSelectThread={threadId => workbench.listActions.openChat(chat.projectId, threadId)}
      onOpenPath={path => openDeskFile(workbench, path)}
    />
  )
}
