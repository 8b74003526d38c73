/** Adds folders of this computer to the project list, and takes projects out of it again. */
import type { Project } from '../../types'
import type { ApprovedPaths } from '../security/approvedPaths'
import type { FileAccess } from '../security/fileAccess/fileAccess'
import type { FolderTrust } from '../security/folderTrust/folderTrust'
import type { FolderAccess } from './folderAccess'
import type { ProjectsNeighbours } from './neighbours'
import type { ProjectList } from './projectList'
import { folderOf, resolveProjectDirectoryAsync } from './projectPaths'
import { createLocalProject } from './projectRows'
import { bothPathsOf, withdrawReadRoots } from './readApprovals'
import { createRemovedProjects, type RemovedProjectsNeeds } from './removedProjects'
import type { ProjectSetup } from './setup/projectSetup'

export interface LocalProjectsNeeds extends RemovedProjectsNeeds {
  projectList: Pick<ProjectList, 'readProjectsAsync' | 'writeProjects'>
  approved: ApprovedPaths
  approveReadRoot: FileAccess['approveReadRoot']
  forgetTrust: FolderTrust['forgetTrust']
  ensureBundledNuvroProjectSetup: ProjectSetup['ensureBundledNuvroProjectSetup']
  readFolderAccessStore: FolderAccess['readFolderAccessStore']
  neighbours: Pick<ProjectsNeighbours, 'feed' | 'runningWork' | 'notifications'>
  now?: () => number
}

export function createLocalProjects(needs: LocalProjectsNeeds) {
  const { projectList, approved, approveReadRoot, neighbours, now = Date.now } = needs
  const removedProjects = createRemovedProjects(needs)

  /** The project that works in this folder, whichever way its path is written. */
  async function findLocalProject(folder: string, projects: Project[]): Promise<Project | undefined> {
    const matches = await Promise.all(
      projects.map(({ kind, path }) => kind !== 'cloud' && approved.sameProjectPathAsync(path, folder)),
    )
    return projects[matches.indexOf(true)]
  }

  /** Closes what only the removed projects kept open. */
  async function withdrawApprovals(removed: Project[], kept: Project[]): Promise<void> {
    const { grants } = await needs.readFolderAccessStore()
    const pathsOf = (rows: { path?: string }[]) =>
      Promise.all(rows.flatMap(row => folderOf(row) ?? []).map(folder => bothPathsOf(folder, approved)))
    const held = (await pathsOf([...kept, ...grants])).flat()
    const closed = (await pathsOf(removed)).filter(paths => !paths.some(path => held.includes(path)))
    await withdrawReadRoots(closed.flat(), approved)
  }

  return {
    findLocalProject,

    /**
     * Makes the folder a project and the first in the list. A known folder stays the same project, also after a
     * removal. Null when there is no such folder.
     */
    async upsertLocalProjectPathAsync(path: unknown): Promise<Project | null> {
      const folder = await resolveProjectDirectoryAsync(path)
      if (!folder) return null
      await needs.ensureBundledNuvroProjectSetup(folder)
      await approveReadRoot(folder)
      const before = await removedProjects.idOf(folder)
      const added = createLocalProject(folder, now())
      const [project] = await projectList.writeProjects(async projects => {
        const known = await findLocalProject(folder, projects)
        if (before && !projects.some(({ id }) => id === before)) added.id = before
        const first = known ? { ...known, path: folder } : added
        return [first, ...projects.filter(other => other !== known)]
      })
      if (project!.id === added.id) neighbours.feed.setupNew(folder).catch(() => {})
      return project!
    },

    /** What is at work there, by name. It ends with the project's removal. */
    async workIn(id: string): Promise<string[]> {
      const project = (await projectList.readProjectsAsync()).find(project => project.id === id)
      return project ? (await neighbours.runningWork.of(project)).map(({ what }) => what) : []
    },

    /**
     * The folder and the project's chats stay where they are. Its team ends its work first: once the project has left
     * the list, nobody could stop it. When that fails, the project stays.
     */
    async removeProject(id: string): Promise<void> {
      const project = (await projectList.readProjectsAsync()).find(project => project.id === id)
      if (!project) return
      await removedProjects.note(project)
      for (const { end } of await neighbours.runningWork.of(project)) await end?.()
      const folder = folderOf(project)
      if (folder && project.kind !== 'cloud') await needs.forgetTrust(folder)
      let removed: Project[] = []
      const kept = await projectList.writeProjects(projects => {
        removed = projects.filter(project => project.id === id)
        return projects.filter(project => project.id !== id)
      })
      neighbours.notifications.forgetProject(id)
      await withdrawApprovals(removed, kept)
    },
  }
}
