/** The person's files, as far as a page may list, read and write them. */
import { dialog } from '../../shell'
import { folderPickerFeature } from '../features/files/folderPicker'
import { fileReadingFeature } from '../features/files/reading'
import { fileWritingFeature } from '../features/files/writing'
import { windowAsking } from '../lib/security/pages'
import type { Areas } from '.'
import { filesSlots } from './slots'

export function assembleFiles(areas: Areas): void {
  const { env, files } = areas.launch
  const { bridge, fileAccess, openWindows } = areas.security

  fileReadingFeature({ bridge, fileAccess, neighbours: filesSlots(areas) })
  fileWritingFeature({
    bridge,
    isPathWritableAsync: fileAccess.isPathWritableAsync,
    queueFileOperation: files.queueFileOperation,
    documents: areas.docs.store,
  })
  folderPickerFeature({
    bridge,
    env,
    async askForFolder(message, title) {
      const options = await areas.projects.folderDialogs.directoryOpenDialogOptions(title)
      const { canceled, filePaths } = await dialog.showOpenDialog(
        windowAsking(message, openWindows()),
        options,
      )
      return canceled ? undefined : filePaths[0]
    },
    approveReadRoot: fileAccess.approveReadRoot,
    maybeEmitFilePermissionMoment: areas.projects.maybeEmitFilePermissionMoment,
  })
}
