import { basename } from 'node:path'
import type { MainBridge } from '../../../bridge/main'
import type { Attachments } from '../../lib/chat/attachments/attachments'
import {
  attachmentMimeType,
  IMAGE_EXTENSIONS,
  SUPPORTED_EXTENSIONS,
} from '../../lib/chat/attachments/attachmentTypes'
import type { ApproveReadPath } from '../../lib/security/fileAccess/approveReadPath'
import type { createFolderDialogs } from '../../lib/security/fileAccess/folderDialogs'
import { type PageMessage, type PageWindow, windowAsking } from '../../lib/security/pages'
import type { Attachment } from '../../types'
import type { ProjectDialogs } from '../projects/dialogs'

type FileOpenDialogOptions = ReturnType<typeof createFolderDialogs>['fileOpenDialogOptions']

export interface AttachmentsFeatureNeeds<Window> {
  bridge: MainBridge
  attachments: Attachments
  approveReadPath: ApproveReadPath
  dialog: Pick<ProjectDialogs<Window>, 'showOpenDialog'>
  windows: () => readonly Window[]
  fileOpenDialogOptions: FileOpenDialogOptions
}

export function attachmentsFeature<Window extends PageWindow>(needs: AttachmentsFeatureNeeds<Window>): void {
  const { bridge, attachments, approveReadPath, dialog, windows, fileOpenDialogOptions } = needs

  bridge.handle('pickImage', async (_nothing, message) => {
    const [picture] = await pick(message, 'Attach image', [{ name: 'Images', extensions: IMAGE_EXTENSIONS }])
    return picture ?? null
  })

  bridge.handle('pickAttachments', (_nothing, message) => {
    const filters = [
      { name: 'Supported files', extensions: SUPPORTED_EXTENSIONS },
      { name: 'All files', extensions: ['*'] },
    ]
    return pick(message, 'Attach files', filters, { properties: ['openFile', 'multiSelections'] })
  })

  bridge.handle('pickDoc', async (_nothing, message) => {
    const filters = [
      { name: 'Docs', extensions: ['md', 'markdown', 'txt', 'mdx', 'rst'] },
      { name: 'All files', extensions: ['*'] },
    ]
    const picked = await pick(message, 'Attach context doc', filters, {
      properties: ['openFile', 'multiSelections'],
    })
    return picked.map(({ path, name }) => ({ path, name }))
  })

  bridge.handle('prepareAttachments', payload => attachments.prepareAttachments(payload?.attachments))
  bridge.handle('savePastedImage', attachments.savePastedImage)
  bridge.handle('readImagePreview', payload => attachments.readImagePreview(payload?.path))

  /** What the person picks may be read from then on. */
  async function pick(
    message: PageMessage,
    ...asked: Parameters<FileOpenDialogOptions>
  ): Promise<Attachment[]> {
    const options = await fileOpenDialogOptions(...asked)
    const { canceled, filePaths } = await dialog.showOpenDialog(windowAsking(message, windows()), options)
    if (canceled) return []
    await Promise.all(filePaths.map(approveReadPath))
    return filePaths.map(path => ({
      path,
      name: basename(path),
      mimeType: attachmentMimeType(path),
      source: 'file',
    }))
  }
}
