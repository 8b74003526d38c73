/** The person chooses a folder to work in, which opens it until the application quits. */
import { resolve } from 'node:path'
import type { MainBridge } from '../../../bridge/main'
import type { Projects } from '../../lib/projects/projects'
import type { FileAccess } from '../../lib/security/fileAccess/fileAccess'
import type { PageMessage } from '../../lib/security/pages'

export interface FolderPickerNeeds {
  bridge: MainBridge
  env: NodeJS.ProcessEnv
  askForFolder: (message: PageMessage, title: string) => Promise<string | undefined>
  approveReadRoot: FileAccess['approveReadRoot']
  maybeEmitFilePermissionMoment: Projects['maybeEmitFilePermissionMoment']
}

export function folderPickerFeature(needs: FolderPickerNeeds): void {
  const { bridge, env, askForFolder, approveReadRoot, maybeEmitFilePermissionMoment } = needs

  bridge.handle('pickDirectory', async (_nothing, message) => {
    const preset = env.TARQUEN_FAKE_PICK_DIRECTORY
    const folder = preset ? resolve(preset) : await askForFolder(message, 'Choose working directory')
    if (!folder) return null
    await approveReadRoot(folder)
    await maybeEmitFilePermissionMoment(message.sender, folder, 'pick_directory')
    return folder
  })
}
