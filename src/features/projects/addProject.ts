import { resolve } from 'node:path'
import type { MainBridge } from '../../../bridge/main'
import { ignoreFailure } from '../../lib/base/async/outcomes'
import type { Projects } from '../../lib/projects/projects'
import type { ApprovedPaths } from '../../lib/security/approvedPaths'
import type { createFolderDialogs } from '../../lib/security/fileAccess/folderDialogs'
import type { FolderTrust } from '../../lib/security/folderTrust/folderTrust'
import { type PageMessage, type PageWindow, windowAsking } from '../../lib/security/pages'
import type { ProjectDialogs } from './dialogs'

export interface AddProjectNeeds<Window extends PageWindow> {
  bridge: MainBridge
  env: NodeJS.ProcessEnv
  projects: Projects
  approved: ApprovedPaths
  dialog: ProjectDialogs<Window>
  folderDialogs: Pick<ReturnType<typeof createFolderDialogs>, 'directoryOpenDialogOptions'>
  windows: () => readonly Window[]
  forgetRefusal: FolderTrust['forgetRefusal']
}

/** Adds a folder that the person picks, or has picked before. */
export function addProjectFeature<Window extends PageWindow>(needs: AddProjectNeeds<Window>): void {
  const { bridge, env, projects, approved, dialog, folderDialogs, windows } = needs

  async function pickFolder(message: PageMessage): Promise<string | undefined> {
    if (env.TARQUEN_FAKE_PICK_DIRECTORY) return resolve(env.TARQUEN_FAKE_PICK_DIRECTORY)
    const options = await folderDialogs.directoryOpenDialogOptions('Add project')
    const { canceled, filePaths } = await dialog.showOpenDialog(windowAsking(message, windows()), options)
    return canceled ? undefined : filePaths[0]
  }

  bridge.handle('addProject', async (_, message) => {
    const folder = await pickFolder(message)
    // Adding a folder again takes back a refusal to trust it.
    if (folder) await ignoreFailure(() => needs.forgetRefusal(folder))
    const project = folder ? await projects.upsertLocalProjectPathAsync(folder) : null
    const path = project?.path
    if (path) await projects.maybeEmitFilePermissionMoment(message.sender, path, 'add_project')
    return project
  })

  bridge.handle('upsertLocalProject', async ({ projectPath }) => {
    const isPath = typeof projectPath === 'string' && projectPath !== ''
    const folder = isPath && (await approved.canonicalExistingPathAsync(projectPath))
    return folder && approved.sessionApprovedReadRoots.has(folder)
      ? projects.upsertLocalProjectPathAsync(projectPath)
      : NOT_APPROVED
  })
}

const NOT_APPROVED = { ok: false, error: 'path not approved' } as const
