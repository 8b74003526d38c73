import type { MainBridge } from '../../../bridge/main'
import { refuse } from '../../lib/base/answers'
import { ignoreFailure } from '../../lib/base/async/outcomes'
import type { Hiring } from '../../lib/members/hiring/hiring'
import type { Projects } from '../../lib/projects/projects'
import type { FolderTrust } from '../../lib/security/folderTrust/folderTrust'
import type { TeamSuggestionsResult } from '../../types'

export interface HiringFeatureNeeds {
  bridge: MainBridge
  projects: Pick<Projects, 'safeProjectPathAsync' | 'memberProjectRootAsync'>
  hiring: Hiring
  teamSuggestions: (root: string) => Promise<TeamSuggestionsResult>
  /** In a project that isn't trusted, a new teammate works only when asked. */
  folderTrust: Pick<FolderTrust, 'noteHired' | 'trustForTeam'>
}

/** Suggests, drafts and hires teammates. */
export function hiringFeature(needs: HiringFeatureNeeds): void {
  const { bridge, projects, hiring, teamSuggestions, folderTrust } = needs

  bridge.handle('teamSuggestions', async ({ projectPath }) => {
    const root = await projects.safeProjectPathAsync(projectPath)
    return root ? teamSuggestions(root) : refuse('invalid project')
  })

  bridge.handle('draftProjectMember', async ({ projectPath, description }) => {
    const root = await projects.safeProjectPathAsync(projectPath)
    return root ? hiring.draft(root, description) : refuse('invalid project')
  })

  bridge.handle('createProjectMember', async (payload, message) => {
    const root = await projects.memberProjectRootAsync(payload)
    if (root) {
      const created = await hiring.create(root, payload.contract ?? {})
      const { slug } = created
      // If these fail, the person is asked later.
      if (slug) await ignoreFailure(() => folderTrust.noteHired(root, [slug]))
      if (created.ok) await ignoreFailure(() => folderTrust.trustForTeam(root, message.sender))
      return created
    }
    return refuse(
      payload.projectPath
        ? 'This project folder is not on this computer anymore. Open it again to add a teammate.'
        : 'This project lives in the cloud. Open a folder on this computer to add a teammate.',
    )
  })
}
