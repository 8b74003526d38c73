import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useChatState } from '../chat/model'
import { documentsOf } from '../docs'
import { perWindow, useWorkbench } from '../frame'
import { toolErrorText } from '../ui/plainErrorText'
import { FolderListing } from './listing/FolderListing'
import { ListingToolbar } from './listing/ListingToolbar'
import { NewFileForm } from './listing/NewFileForm'
import { createFileBrowser, type FileBrowserModel, type FileBrowserNeeds } from './model/fileBrowser'
import { createUnsavedEdits } from './model/unsavedEdits'
import { FileToolbar, FileViewer } from './viewer/FileViewer'

const unsavedEditsOf = perWindow(createUnsavedEdits)

/** The files below one folder. Another folder needs another key. */
export function FileBrowser(props: Pick<FileBrowserNeeds, 'rootPath' | 'onOpenDocument' | 'onOpenPdf'>) {
  const workbench = useWorkbench()
  const [browser] = useState(() =>
    createFileBrowser({ ...props, bridge: workbench.bridge, unsavedEdits: unsavedEditsOf(workbench) }),
  )
  const file = useStore(browser.state, state => state.file)
  const error = useStore(browser.state, state => state.error)
  const isOpening = useStore(browser.state, state => state.isOpening)
  useLife(browser)

  return (
    <div className="files-browser" aria-busy={isOpening}>
      {file ? <FileToolbar browser={browser} file={file} /> : <ListingToolbar browser={browser} />}
      <NewFileForm browser={browser} />
      {error && (
        <p className="files-error" role="alert">
          {toolErrorText(error, 'That didn’t work. Try again.')}
        </p>
      )}
      {file ? <FileViewer browser={browser} file={file} /> : <FolderListing browser={browser} />}
    </div>
  )
}

function useLife(browser: FileBrowserModel): void {
  useEffect(() => {
    const close = browser.start()
    const shown = new AbortController()
    window.addEventListener('focus', browser.refresh, shown)
    window.addEventListener('pagehide', browser.rememberPlace, shown)
    return () => {
      shown.abort()
      close()
    }
  }, [browser])

  // A turn that ends has often changed files.
  const runningTurns = useChatState(state => state.runningThreads.size)
  useEffect(() => (runningTurns > 0 ? () => void browser.refresh() : undefined), [browser, runningTurns])

  // The document beside the files can be renamed there.
  const document = useStore(documentsOf(useWorkbench()).state, state => state.shown?.session)
  useEffect(
    () => document?.state.subscribe((now, before) => void (now.path !== before.path && browser.refresh())),
    [browser, document],
  )
}
