import { Folder, FolderOpen, MessageSquare } from 'lucide-react'
import { memo } from 'react'
import { Launcher } from '../../frame/launchers/Launcher'
import { IconButton } from '../../ui'

interface LifeAppChat {
  open: boolean
  /** Of the application beside whose desk the chat opens. */
  title: string
  onToggle: () => void
}

interface FilesLauncher {
  activeWorkingDirectory?: string
  cwdLabel?: string
  activeProjectId?: string
  /** A turn works in the folder: it can't be changed now. */
  sending: boolean
  fileBrowserCollapsed: boolean
  onChooseWorkingDirectory: () => void
  onToggleFiles: () => void
}

/** In the window's top bar, for the chat that is shown: its files or, in a life app, the chat itself. */
const ThreadChromeActions = memo(
  (props: { lifeAppChat: LifeAppChat } | (FilesLauncher & { lifeAppChat?: undefined })) =>
    props.lifeAppChat ? <ChatToggle {...props.lifeAppChat} /> : <FilesButton {...props} />,
)
export default ThreadChromeActions

const ChatToggle = ({ open, title, onToggle }: LifeAppChat) => (
  <IconButton
    data-chrome-chat-toggle="true"
    label={`${open ? 'Hide' : 'Show'} ${title} chat (Cmd+I)`}
    icon={<MessageSquare />}
    pressed={open}
    onClick={onToggle}
  />
)

function FilesButton({
  activeWorkingDirectory,
  cwdLabel,
  activeProjectId,
  sending,
  fileBrowserCollapsed,
  onChooseWorkingDirectory,
  onToggleFiles,
}: FilesLauncher) {
  const action = fileBrowserCollapsed ? 'Show project files' : 'Hide project files'
  const isFree = Boolean(activeProjectId) && !sending
  return (
    <Launcher
      label="Files"
      data-files-launcher="true"
      aria-label={action}
      active={!fileBrowserCollapsed}
      title={`${cwdLabel || activeWorkingDirectory || '~'} · ${action} (Cmd+I). Right-click to choose folder.`}
      icon={fileBrowserCollapsed ? <Folder /> : <FolderOpen />}
      disabled={!isFree}
      onClick={onToggleFiles}
      onContextMenu={event => {
        event.preventDefault()
        if (isFree) onChooseWorkingDirectory()
      }}
    />
  )
}
