import { Folder, FolderOpen } from 'lucide-react'
import { memo } from 'react'
import { Launcher } from '../../frame/launchers/Launcher'
import { chordName } from '../../frame/navigation/shortcutNames'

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

/** In the window's top bar: the files of the chat that is shown. */
const ThreadChromeActions = memo(FilesButton)
export default ThreadChromeActions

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
      title={`${cwdLabel || activeWorkingDirectory || '~'} · ${action} (${chordName('Cmd+I')}). Right-click to choose folder.`}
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
