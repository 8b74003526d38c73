/** Markdown documents: opening, saving with versions, and the watch on the one that a window shows. */
import { join } from 'node:path'
import { app } from '../../../shell'
import { documentsFeature } from '../../features/docs/documents'
import { docWatchFeature } from '../../features/docs/docWatch'
import { openedFromOutsideFeature } from '../../features/docs/openedFromOutside'
import { createHeldDrafts } from '../../lib/docs/versions/heldDrafts'
import { createMarkdownStore, type MarkdownStore } from '../../lib/docs/versions/markdownStore'
import type { Areas } from '..'

export interface DocsArea {
  store: MarkdownStore
  handleMarkdownFilePath(path: string): Promise<void>
}

export function assembleDocs(areas: Areas): DocsArea {
  const { approveReadPath, bridge, fileAccess } = areas.security

  const store = createMarkdownStore({
    storeRoot: app.getPath('userData'),
    isWritable: fileAccess.isPathWritableAsync,
  })
  const heldDrafts = createHeldDrafts({
    folder: join(app.getPath('userData'), 'markdown-unsaved'),
    store,
    isReadable: fileAccess.isPathReadableAsync,
  })
  void heldDrafts.saveLeftovers()
  documentsFeature({
    bridge,
    fileAccess,
    approveReadPath,
    store,
    holdDraft: heldDrafts.hold,
    onRenamed: (from, to) => areas.docSharing.followRename(from, to),
  })
  const { stopWatchOf } = docWatchFeature({
    bridge,
    isPathReadableAsync: fileAccess.isPathReadableAsync,
  })
  areas.windows.accompany({ closed: stopWatchOf })
  areas.windows.accompany({
    opened({ webContents: page }) {
      const save = () => heldDrafts.saveFor(page.id)
      page.on('did-navigate', save).on('render-process-gone', save).on('destroyed', save)
    },
  })
  // A document is rewritten in place, so a save that is cut off leaves half of it.
  areas.application.beforeQuit.push(() => heldDrafts.saveFor().then(store.runningSavesEnded))
  const { handleMarkdownFilePath } = openedFromOutsideFeature({
    bridge,
    windows: areas.windows.mainAppWindows,
    approveReadPath,
    writeLaunchTrace: areas.launch.trace.writeLaunchTrace,
  })
  return { store, handleMarkdownFilePath }
}
