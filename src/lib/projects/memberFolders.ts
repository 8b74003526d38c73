/** Members live as files in their project's folder. Tells which folder that is, and has their work watched. */
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { Project } from '../../types'
import { isRecord } from '../base/json/json'
import type { FileAccess } from '../security/fileAccess/fileAccess'
import type { ProjectsNeighbours } from './neighbours'
import type { ProjectList } from './projectList'
import { type ProjectPaths, resolveProjectDirectoryAsync } from './projectPaths'
import { isPersonalCloudProject } from './projectRows'
import type { ProjectSetup } from './setup/projectSetup'

export interface MemberFoldersNeeds {
  projectList: Pick<ProjectList, 'readProjectsAsync' | 'writeProjects'>
  projectPaths: Pick<ProjectPaths, 'safeProjectPathAsync'>
  ensureTarquenDirAsync: () => Promise<string>
  ensureBundledNuvroProjectSetup: ProjectSetup['ensureBundledNuvroProjectSetup']
  approveReadRoot: FileAccess['approveReadRoot']
  neighbours: Pick<ProjectsNeighbours, 'members'>
}

export function createMemberFolders(needs: MemberFoldersNeeds) {
  const { projectList, projectPaths, neighbours } = needs
  const { safeProjectPathAsync } = projectPaths

  /** A folder on this computer for the team of a project that has none. */
  async function createTeamHome({ id }: Project): Promise<string> {
    const teamHome = join(await needs.ensureTarquenDirAsync(), 'workspaces', id)
    await mkdir(teamHome, { recursive: true })
    await needs.ensureBundledNuvroProjectSetup(teamHome)
    await needs.approveReadRoot(teamHome)
    await projectList.writeProjects(projects =>
      projects.map(project => (project.id === id ? { ...project, path: teamHome } : project)),
    )
    return teamHome
  }

  return {
    /** The folder of the project that a request names by `projectPath`, else by `projectId`. Null when it may use none. */
    async memberProjectRootAsync(payload: unknown): Promise<string | null> {
      const { projectPath, projectId } = isRecord(payload) ? payload : {}
      if (projectPath) return safeProjectPathAsync(projectPath)
      const project = (await projectList.readProjectsAsync()).find(({ id }) => id === projectId)
      // The workspaces of businesses and cloud computers never come to this computer.
      if (!project || !isPersonalCloudProject(project)) return null
      return project.path ? safeProjectPathAsync(project.path) : createTeamHome(project)
    },

    async armMemberTickWatchesForOpenProjects(projects?: Project[]): Promise<void> {
      const local = (projects ?? (await projectList.readProjectsAsync())).filter(
        ({ kind }) => kind !== 'cloud',
      )
      await Promise.all(
        local.map(async ({ path }) => {
          const folder = await resolveProjectDirectoryAsync(path)
          if (folder) await neighbours.members.ensureMemberTickWatchesForProject(folder)
        }),
      )
    },
  }
}
