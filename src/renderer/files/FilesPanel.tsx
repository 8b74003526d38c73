import { FolderX, X } from 'lucide-react'
import { useStore } from 'zustand'
import { browserOf } from '../browser/model/browser'
import { documentsOf } from '../docs'
import { useActiveProject, useWorkbench } from '../frame'
import { Button, EmptyState, IconButton, lazyView } from '../ui'
import { ChatToggle } from './ChatToggle'
import { FileBrowserLoadingPanel } from './FileBrowserLoadingPanel'
import './files.css'
import { hiddenChatOf } from './hiddenChat'

const FileBrowser = lazyView(
  async () => (await import('./FileBrowser')).FileBrowser,
  <FileBrowserLoadingPanel />,
)

export function FilesPanel({ onClose }: { onClose: () => void }) {
  const workbench = useWorkbench()
  const rootPath = useActiveProject()?.path
  const hiddenChat = hiddenChatOf(workbench)
  const isChatHidden = useStore(hiddenChat.state)
  return (
    <>
      <header className="files-header" data-hides-main-view={isChatHidden || undefined}>
        <h2>Files</h2>
        <ChatToggle hidden={isChatHidden} onToggle={hiddenChat.toggle} />
        <IconButton size="small" label="Close files" icon={<X />} onClick={onClose} />
      </header>
      {rootPath ? (
        <FileBrowser
          key={rootPath}
          rootPath={rootPath}
          onOpenDocument={({ filePath }) => documentsOf(workbench).openMarkdownPath(filePath)}
          onOpenPdf={pdf => browserOf(workbench).openPdf(pdf)}
        />
      ) : (
        <EmptyState
          icon={<FolderX />}
          title="No folder selected"
          action={<Button onClick={workbench.listActions.addFolder}>Choose a folder</Button>}
        >
          This project has no folder on this computer.
        </EmptyState>
      )}
    </>
  )
}
