import { useStore } from 'zustand'
import { documentsOf } from '../../docs'
import { useWorkbench } from '../../frame'
import { lazyView } from '../../ui'
import type { OwnedChat } from '../room/forOwnedChats'
import { isDashboardOpen, teamScreenOf } from '../teamScreen'
import './context.css'
import { FeatureDeskPanel } from './FeatureDeskPanel'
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
  const { listActions, panels } = workbench
  /** What is no document, or can't be opened as one, is found among the project's files. */
  const showFiles = () => panels.open('files')
  const open = (path: string) =>
    path.endsWith('.md') ? documentsOf(workbench).openMarkdownPath(path).catch(showFiles) : showFiles()
  return (
    <FeatureDeskPanel
      {...useDesk(chat)}
      activeThreadId={chat.threadId}
      onSelectThread={threadId => listActions.openChat(chat.projectId, threadId)}
      onOpenPath={open}
    />
  )
}
