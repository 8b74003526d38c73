/**
 * The list of the person's projects. Everybody in the main process asks for it all the time, so it is read from the disk
 * once a second at most, and every reader gets rows of their own.
 */
import { join } from 'node:path'
import type { Project } from '../../types'
import { isRecent } from '../base/durations'
import type { QueueFileOperation } from '../base/files/fileQueue'
import { createJsonFile } from '../base/files/jsonFile'
import { listOf } from '../base/json/fields'
import { isRecord } from '../base/json/json'
import type { ProjectsNeighbours } from './neighbours'
import { labelOf, projectOf } from './projectRows'

const FRESH_MS = 1000
const LONGEST_NAME = 200

export interface ProjectListNeeds {
  dataFolder: string
  queueFileOperation: QueueFileOperation
  neighbours: Pick<ProjectsNeighbours, 'cloudFolders'>
  /** The signed-in person, as `accountOwner` names them; empty when nobody is. */
  whoIsIn: () => Promise<string>
  now?: () => number
}

export type ProjectList = ReturnType<typeof createProjectList>

export function createProjectList(needs: ProjectListNeeds) {
  const { dataFolder, queueFileOperation, neighbours, whoIsIn, now = Date.now } = needs
  const file = createJsonFile<Project[]>({
    file: join(dataFolder, 'projects.json'),
    empty: [],
    valueIn: json => (Array.isArray(json) ? normalizeProjectsList(json) : undefined),
    queueFileOperation,
    now,
  })
  let projectsFileCache: { list: Promise<Project[]>; loadedAt: number } | undefined

  function remember(list: Promise<Project[]>): Promise<Project[]> {
    // Callers get the failure themselves; perhaps there are none.
    list.catch(ignored)
    projectsFileCache = { list, loadedAt: now() }
    return list
  }

  function readAll(): Promise<Project[]> {
    const known = projectsFileCache
    const isFresh = known !== undefined && isRecent(known.loadedAt, FRESH_MS, now())
    return isFresh ? known.list : remember(file.read())
  }

  /**
   * For the person, who must hear of a list that can't be read: it is something else than having no projects. Cloud
   * projects that somebody else has added are none of theirs.
   */
  async function listProjects(): Promise<Project[]> {
    const [all, owner] = await Promise.all([readAll(), whoIsIn()])
    // Unowned projects become this person's.
    if (owner && all.some(isUnclaimed)) writeProjects(list => claimed(list, owner)).catch(ignored)
    return cloneProjectList(all.filter(project => !isOfAnother(project, owner)))
  }

  /**
   * Changes the list after all earlier changes, and answers the new one. Readers wait for it, so `change` itself must
   * not read. An unreadable list is set aside and begun anew, so look first whether the project exists unless you add
   * one. Another person's cloud projects stay out of it.
   */
  async function writeProjects(
    change: (projects: Project[]) => Project[] | Promise<Project[]>,
  ): Promise<Project[]> {
    let owner = ''
    const written = file.change(async all => {
      owner = await whoIsIn()
      const others = all.filter(project => isOfAnother(project, owner))
      const own = await change(all.filter(project => !others.includes(project)))
      return [...claimed(own, owner), ...others]
    })
    remember(written.catch(file.read))
    const projects = (await written).filter(project => !isOfAnother(project, owner))
    neighbours.cloudFolders.refresh().catch(ignored)
    return cloneProjectList(projects)
  }

  const hasProject = async (id: string): Promise<boolean> =>
    (await readAll()).some(project => project.id === id)

  /** Cloud projects that somebody else has added. What is told of them isn't for the person who is signed in. */
  async function othersProjectIds(): Promise<string[]> {
    const [all, owner] = await Promise.all([readAll().catch((): Project[] => []), whoIsIn()])
    return all.filter(project => isOfAnother(project, owner)).map(({ id }) => id)
  }

  return {
    listProjects,
    othersProjectIds,
    hasProject,
    writeProjects,

    /** For checks, which refuse what isn't listed: a list that can't be read has nothing in it. */
    readProjectsAsync: (): Promise<Project[]> => readAll().then(cloneProjectList, () => []),

    /** As the file has it this very moment. */
    readFreshProjects: (): Promise<Project[]> => file.read(),

    /** Puts the named projects first, in this order. */
    async reorderProjectsByIdAsync(ids: unknown): Promise<Project[]> {
      const before = await listProjects()
      if (!Array.isArray(ids)) return before
      return writeProjects(projects => {
        const chosen = ids.flatMap(id => projects.find(project => project.id === id) ?? [])
        return [...new Set([...chosen, ...projects])]
      })
    },

    /** False when there is no such project. An empty name keeps the old one. */
    async renameProject(id: string, name: unknown): Promise<boolean> {
      if (!(await hasProject(id))) return false
      const label = labelOf(name, LONGEST_NAME)
      await writeProjects(projects =>
        projects.map(project => (project.id === id ? { ...project, name: label || project.name } : project)),
      )
      return true
    },
  }
}

/** What a row holds besides the fields of this release is kept. One without an id is no project. */
export const normalizeProjectsList = (value: unknown): Project[] =>
  listOf(value)
    .filter(isRecord)
    .map(projectOf)
    .filter(({ id }) => id)

/** Made before anybody signed in, or by an earlier version. It becomes that of the first who is signed in. */
const isUnclaimed = ({ kind, owner }: Project): boolean => kind === 'cloud' && !owner

const claimed = (projects: Project[], owner: string): Project[] =>
  owner ? projects.map(project => (isUnclaimed(project) ? { ...project, owner } : project)) : projects

const isOfAnother = (project: Project, owner: string): boolean =>
  Boolean(owner && project.owner) && project.owner !== owner

/** Records inside a row stay shared: they are replaced, never changed. */
const cloneProjectList = (projects: Project[]): Project[] => projects.map(project => ({ ...project }))

const ignored = () => {}
