import { ArrowUp, FilePlus, House, RotateCw } from 'lucide-react'
import { useStore } from 'zustand'
import { fileNameOf } from '../../../lib/base/text/fileName'
import { IconButton } from '../../ui'
import type { FileBrowserModel } from '../model/fileBrowser'
import { folderOf } from '../model/fileNames'

export function ListingToolbar({ browser }: { browser: FileBrowserModel }) {
  const { rootPath, tree } = browser
  const currentPath = useStore(tree.state, state => state.currentPath)
  const parent = folderOf(currentPath)

  function go(path: string): void {
    browser.listing.scrollTop = 0
    void tree.show(path)
  }

  return (
    <div className="files-toolbar">
      <IconButton
        size="small"
        label="Go to the parent folder"
        icon={<ArrowUp />}
        disabled={parent === currentPath}
        onClick={() => go(parent)}
      />
      <span className="files-name" title={currentPath}>
        {fileNameOf(currentPath)}
      </span>
      {currentPath !== rootPath && (
        <IconButton size="small" label="Back to the project" icon={<House />} onClick={() => go(rootPath)} />
      )}
      <IconButton size="small" label="Refresh" icon={<RotateCw />} onClick={browser.refresh} />
      <IconButton size="small" label="New file" icon={<FilePlus />} onClick={browser.openNewFile} />
    </div>
  )
}
