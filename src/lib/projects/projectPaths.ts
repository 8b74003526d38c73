/**
 * Pages name the folder of a project by its path with almost every request. Nothing acts on such a path before one of
 * these has let it through:
 *
 * - `safeProjectPathAsync`: the folder of a project that the person has added;
 * - `safeTaskProjectPathAsync`: also one where projects lie, once the product's tool keeps tasks there, to read them;
 * - `safeTaskCaptureProjectPathAsync` (`tasks/requests`): also one there that only has the product's folder, for a new task.
 */
import { isAbsolute, relative, resolve } from 'node:path'
import type { Project } from '../../types'
import { isDirectoryAsync, pathExistsAsync } from '../base/files/fileProbes'
import { taskProjectionPath } from '../tasks/projection/taskProjection'
import type { ProjectsNeighbours } from './neighbours'

export interface ProjectPathsNeeds {
  readProjectsAsync: () => Promise<Project[]>
  neighbours: Pick<ProjectsNeighbours, 'tasks'>
}

export type ProjectPaths = ReturnType<typeof createProjectPaths>

export function createProjectPaths({ readProjectsAsync, neighbours }: ProjectPathsNeeds) {
  /** The folder has to be named as it was added: no link is followed and no folder below it passes. */
  async function safeProjectPathAsync(path: unknown): Promise<string | null> {
    const folder = await resolveProjectDirectoryAsync(path)
    if (!folder) return null
    const projects = await readProjectsAsync()
    return projects.some(project => folderOf(project) === folder) ? folder : null
  }

  async function discoveredProjectPath(path: unknown): Promise<string | null> {
    const folder = await resolveProjectDirectoryAsync(path)
    const isNear = folder && neighbours.tasks.taskDiscoveryRoots().some(root => pathInsideRoot(folder, root))
    return isNear && (await pathExistsAsync(taskProjectionPath(folder))) ? folder : null
  }

  return {
    safeProjectPathAsync,

    safeTaskProjectPathAsync: async (path: unknown): Promise<string | null> =>
      (await safeProjectPathAsync(path)) ?? discoveredProjectPath(path),
  }
}

/** The folder that a page names, when there is one. A path that steps back up is refused unseen. */
export async function resolveProjectDirectoryAsync(path: unknown): Promise<string | null> {
  if (typeof path !== 'string' || !path || path.includes('..')) return null
  const folder = resolve(path)
  return (await isDirectoryAsync(folder)) ? folder : null
}

/** Whether a path is the root or lies below it, by its letters alone. */
export function pathInsideRoot(path: string, root: string): boolean {
  const way = relative(root, path)
  return !way.startsWith('..') && !isAbsolute(way)
}

/** Null for a project that has no folder on this computer. */
export const folderOf = ({ path }: { path?: unknown }): string | null =>
  typeof path === 'string' && path.trim() ? resolve(path) : null
