import { join, resolve } from 'node:path'
import type { MainBridge } from '../../../bridge/main'
import type { Projects } from '../../lib/projects/projects'
import { safeProjectFolderName } from '../../lib/projects/setup/projectFolders'
import type { createFolderDialogs } from '../../lib/security/fileAccess/folderDialogs'
import { type Page, type PageMessage, type PageWindow, windowAsking } from '../../lib/security/pages'
import type { CreateLocalProjectWithNuvroResult } from '../../types'
import type { ProjectDialogs } from './dialogs'

export interface NewProjectNeeds<Window extends PageWindow> {
  bridge: MainBridge
  env: NodeJS.ProcessEnv
  platform: NodeJS.Platform
  projects: Projects
  dialog: ProjectDialogs<Window>
  folderDialogs: Pick<ReturnType<typeof createFolderDialogs>, 'preferredDirectoryDialogPathAsync'>
  windows: () => readonly Window[]
}

/** Creates project folders: one where the person wants it, and the one that everybody gets. */
export function newProjectFeature<Window extends PageWindow>(needs: NewProjectNeeds<Window>): void {
  const { bridge, env, platform, projects, dialog, folderDialogs, windows } = needs

  const createProjectDialogOptions = async (name = 'Nuvro Project') => ({
    title: 'Create Nuvro project',
    buttonLabel: 'Create project',
    defaultPath: join(await folderDialogs.preferredDirectoryDialogPathAsync(), safeProjectFolderName(name)),
    ...(platform === 'darwin' && {
      message: 'Nuvro will create this folder and add Nuvro setup inside it.',
    }),
  })

  async function choosePlace(name: string | undefined, message: PageMessage): Promise<string | undefined> {
    const {
      TARQUEN_FAKE_CREATE_PROJECT_PATH: path,
      TARQUEN_FAKE_CREATE_PROJECT_PARENT: parent,
      TARQUEN_FAKE_CREATE_PROJECT_NAME: fakeName,
    } = env
    if (path) return resolve(path)
    if (parent) return resolve(parent, safeProjectFolderName(fakeName || name || ''))
    const options = await createProjectDialogOptions(name)
    const { canceled, filePath } = await dialog.showSaveDialog(windowAsking(message, windows()), options)
    return canceled ? undefined : filePath
  }

  async function offered(result: CreateLocalProjectWithNuvroResult, page: Page) {
    const path = result.project?.path
    if (path) await projects.maybeEmitFilePermissionMoment(page, path, 'create_project')
    return result
  }

  bridge.handle('createLocalProjectWithNuvro', async (payload, message) => {
    const place = await choosePlace(payload?.name, message)
    if (!place) return { ok: false, status: 'canceled' }
    return offered(await projects.createLocalProjectAt(place), message.sender)
  })

  bridge.handle('setupDovuvuru', async (_, { sender }) =>
    offered(await projects.ensureDovuvuruProjectAsync(), sender),
  )

  bridge.handle('getDovuvuruStatus', projects.readDovuvuruStatusAsync)
}
