import type { MainBridge } from '../../../bridge/main'
import { refuse } from '../../lib/base/answers'
import { collapseSpaces } from '../../lib/base/text/plainText'
import type { ProjectsNeighbours } from '../../lib/projects/neighbours'
import type { Projects } from '../../lib/projects/projects'
import { type PageMessage, type PageWindow, windowAsking } from '../../lib/security/pages'
import type { ProjectDialogs } from './dialogs'

export interface AddSuggestedFolderNeeds<Window extends PageWindow> {
  bridge: MainBridge
  projects: Projects
  dialog: ProjectDialogs<Window>
  windows: () => readonly Window[]
  isTrustedSender: (message: PageMessage) => boolean
  neighbours: Pick<ProjectsNeighbours, 'folderSearch'>
}

/** Adds a folder that the folder search has found, once the person allows it. */
export function addSuggestedFolderFeature<Window extends PageWindow>(
  needs: AddSuggestedFolderNeeds<Window>,
): void {
  const { bridge, projects, dialog, windows, isTrustedSender, neighbours } = needs

  async function isAllowed(folder: string, message: PageMessage): Promise<boolean> {
    const { response } = await dialog.showMessageBox(windowAsking(message, windows()), {
      type: 'question',
      title: 'Allow folder access?',
      message: 'Allow Nuvro to open and work in this folder?',
      detail: collapseSpaces(folder),
      buttons: ['Allow folder', 'Cancel'],
      defaultId: 1,
      cancelId: 1,
      noLink: true,
    })
    return response === 0 && isTrustedSender(message)
  }

  bridge.handle('addSuggestedFolder', async ({ projectPath }, message) => {
    if (!isTrustedSender(message)) return refuse('Untrusted window.')
    const suggested = neighbours.folderSearch.suggested(projectPath)
    const folder = suggested && (await projects.verifySuggestedFolder(suggested))
    if (!folder) return refuse('That folder was not suggested. Search for it again.')
    if (!(await isAllowed(folder, message))) {
      return { ...refuse('Folder access was not approved.'), canceled: true }
    }
    // The question may have been open for long, and the folder may have become a link to another one.
    if ((await projects.verifySuggestedFolder(suggested)) !== folder) {
      return refuse('That folder changed before approval. Search for it again.')
    }
    const project = await projects.upsertLocalProjectPathAsync(folder)
    if (!project) return refuse('Could not add that folder.')
    await projects.maybeEmitFilePermissionMoment(message.sender, folder, 'add_project')
    return { ok: true, project }
  })
}
