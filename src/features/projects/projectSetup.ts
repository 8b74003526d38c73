import { resolve } from 'node:path'
import type { MainBridge } from '../../../bridge/main'
import type { ProjectsNeighbours } from '../../lib/projects/neighbours'
import type { Projects } from '../../lib/projects/projects'
import type { ProjectSetup } from '../../lib/projects/setup/projectSetup'
import type { FileAccess } from '../../lib/security/fileAccess/fileAccess'

export interface ProjectSetupFeatureNeeds {
  bridge: MainBridge
  projects: Projects
  setup: ProjectSetup
  fileAccess: Pick<FileAccess, 'approveReadRoot'>
  neighbours: Pick<ProjectsNeighbours, 'members'>
}

/** Tells whether a project's folder holds what the product keeps there, and puts it there. */
export function projectSetupFeature(needs: ProjectSetupFeatureNeeds): void {
  const { bridge, projects, setup, fileAccess, neighbours } = needs

  bridge.handle('getProjectNuvroSetup', async ({ projectPath }) => {
    const folder = await projects.safeProjectPathAsync(projectPath)
    if (!folder) return notRegistered(projectPath)
    neighbours.members.ensureMemberTickWatchesForProject(folder).catch(() => {})
    return setup.projectNuvroSetupStatus(folder)
  })

  bridge.handle('installProjectNuvroSetup', async ({ projectPath }) => {
    const folder = await projects.safeProjectPathAsync(projectPath)
    if (!folder) return { ...notRegistered(projectPath), installed: false, createdFiles: [] }
    const result = await setup.installNuvroProjectSetup(folder)
    if (result.ok) await fileAccess.approveReadRoot(folder)
    return result
  })
}

const notRegistered = (path: unknown) => ({
  ok: false,
  status: 'invalid_project',
  projectPath: typeof path === 'string' ? resolve(path) : '',
  error: 'project is not registered',
})
