import type { QuestionOptions } from '../../lib/security/allowOnce'
import type { FolderDialogOptions } from '../../lib/security/fileAccess/folderDialogs'

/** The native dialogs about projects. Each lies over a window. */
export interface ProjectDialogs<Window> {
  showOpenDialog(
    window: Window,
    options: FolderDialogOptions,
  ): Promise<{ canceled: boolean; filePaths: string[] }>
  showSaveDialog(
    window: Window,
    options: { title: string; buttonLabel: string; defaultPath: string; message?: string },
  ): Promise<{ canceled: boolean; filePath?: string }>
  showMessageBox(window: Window, options: QuestionOptions): Promise<{ response: number }>
}
