/** Who is on a project's team, and what lies in the folders beside it. An unknown project has nothing. */
import type { MainBridge } from '../../../bridge/main'
import { refuse } from '../../lib/base/answers'
import { trimmedTextOf } from '../../lib/base/json/fields'
import {
  listProjectFeatureFileSummaries,
  listProjectMemberFileSummaries,
} from '../../lib/docs/projectNotes/subjectFolders'
import { lastWeekOfRuns } from '../../lib/memberRuns/measurement/lastWeek'
import { safeNuvroSlug } from '../../lib/members/identity'
import { boundTeamChatBootSnapshot, invalidTeamChatBootSnapshot } from '../../lib/members/roster/bootSnapshot'
import { listProjectFeatures } from '../../lib/members/roster/featureFolders'
import { loadProjectPods } from '../../lib/members/roster/pods'
import type { Roster } from '../../lib/members/roster/roster'
import { resolveProjectDirectoryAsync } from '../../lib/projects/projectPaths'
import type { Projects } from '../../lib/projects/projects'
import type { ProjectSetup } from '../../lib/projects/setup/projectSetup'
import type { PageMessage } from '../../lib/security/pages'
import type { ThreadStore } from '../../lib/threads/threadStore'

export interface RosterFeatureNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  projects: Pick<Projects, 'safeProjectPathAsync' | 'readProjectsAsync'>
  threads: Pick<ThreadStore, 'listThreadsAsync'>
  setup: Pick<ProjectSetup, 'projectNuvroSetupStatus'>
  roster: Roster
}

export function rosterFeature(needs: RosterFeatureNeeds): void {
  const { bridge, isTrustedSender, projects, threads, setup, roster } = needs

  async function listIn<Item>(projectPath: unknown, list: (root: string) => Promise<Item[]>) {
    const root = await projects.safeProjectPathAsync(projectPath)
    return root ? list(root) : []
  }

  // Members and features belong to a project; there are none outside one.
  bridge.handle('listTeamMembers', () => [])
  bridge.handle('listFeatures', () => [])

  bridge.handle('listProjectTeam', async ({ projectPath, localOnly }, { sender }) => {
    const root = await projects.safeProjectPathAsync(projectPath)
    if (root) return roster.listProjectTeamForRoot(root, { localOnly, sender })
    // A team whose folder was moved, or lies on a disk that isn't connected, is something else than no team.
    if ((await projects.readProjectsAsync()).some(({ path }) => path && path === projectPath))
      throw new Error('The project’s folder can’t be found.')
    return []
  })

  bridge.handle('lastWeekOfRuns', async ({ projectPath }) => {
    const root = await projects.safeProjectPathAsync(projectPath)
    return root ? lastWeekOfRuns(root) : {}
  })

  bridge.handle('listProjectMemberFiles', ({ projectPath, slug }) =>
    safeNuvroSlug(slug) ? listIn(projectPath, root => listProjectMemberFileSummaries(root, slug)) : [],
  )

  bridge.handle('listProjectFeatures', ({ projectPath }) => listIn(projectPath, listProjectFeatures))

  bridge.handle('listProjectFeatureFiles', ({ projectPath, slug }) =>
    safeNuvroSlug(slug) ? listIn(projectPath, root => listProjectFeatureFileSummaries(root, slug)) : [],
  )

  bridge.handle('listProjectPods', async (projectPath, message) => {
    const none = { pods: [], warnings: [] }
    if (!isTrustedSender(message)) return { ...refuse('untrusted sender'), ...none }
    const root = await projects.safeProjectPathAsync(projectPath)
    return root ? loadProjectPods(root) : { ...refuse('invalid project'), ...none }
  })

  bridge.handle('getTeamChatBootSnapshot', async ({ projectId }, message) => {
    if (!isTrustedSender(message)) return invalidTeamChatBootSnapshot('untrusted_sender')
    const project = (await projects.readProjectsAsync()).find(({ id }) => id === trimmedTextOf(projectId))
    const root = await resolveProjectDirectoryAsync(project?.path)
    if (!project || !root) return invalidTeamChatBootSnapshot()
    const [chats, team, nuvroSetup] = await Promise.all([
      threads.listThreadsAsync(project.id),
      roster.listProjectTeamForRoot(root, { localOnly: project.kind !== 'cloud', sender: message.sender }),
      setup.projectNuvroSetupStatus(root),
    ])
    return boundTeamChatBootSnapshot({ threads: chats, team, nuvroSetup })
  })
}
