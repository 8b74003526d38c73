import type { MainBridge } from '../../../bridge/main'
import type { Projects } from '../../lib/projects/projects'

export interface ProjectListNeeds {
  bridge: MainBridge
  projects: Projects
  openPath: (path: string) => Promise<unknown>
}

export function projectListFeature({ bridge, projects, openPath }: ProjectListNeeds): void {
  bridge.handle('listProjects', async () => {
    const list = await projects.listProjects()
    // The list doesn't wait for the watches, nor does it fail with them.
    projects.armMemberTickWatchesForOpenProjects(list).catch(() => {})
    return list
  })

  bridge.handle('reorderProjects', ({ projectIds }) => projects.reorderProjectsByIdAsync(projectIds))

  bridge.handle('renameProject', async ({ projectId, name }) =>
    isId(projectId) ? projects.renameProject(projectId, name) : false,
  )

  bridge.handle('removeProject', async ({ projectId }) => {
    if (!isId(projectId)) return false
    await projects.removeProject(projectId)
    return true
  })

  bridge.handle('listProjectWork', async ({ projectId }) => projects.workIn(projectId))

  bridge.handle('openInFinder', async ({ projectPath }) => {
    const folder = await projects.safeProjectPathAsync(projectPath)
    if (!folder) return false
    void openPath(folder)
    return true
  })
}

const isId = (value: unknown) => typeof value === 'string' && value !== ''
