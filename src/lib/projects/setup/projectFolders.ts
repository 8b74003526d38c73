import { mkdir } from 'node:fs/promises'
import { resolve } from 'node:path'
import type { ProjectNuvroSetupResult } from '../../../types'
import { isDirectoryAsync } from '../../base/files/fileProbes'

export interface ProjectFolderResult {
  ok: boolean
  status: 'created' | 'installed' | 'present' | 'exists' | 'invalid_project' | (string & {})
  projectPath?: string
  setup?: ProjectNuvroSetupResult
  /** The folder is new. */
  created?: boolean
  error?: string
}

const LONGEST_NAME = 80

/** Creates project folders. The folder around them has to be there. */
export function createProjectFolders(install: (path: string) => Promise<ProjectNuvroSetupResult>) {
  /** Creates a folder that must not exist yet. */
  async function createNuvroProjectAtPath(path: string): Promise<ProjectFolderResult> {
    if (!isPath(path)) return NO_PATH
    const projectPath = resolve(path)
    const made = await makeFolder(projectPath)
    if (made === 'no parent') return { ...NO_PARENT, projectPath }
    if (made === 'exists') {
      return { ok: false, status: 'exists', projectPath, error: 'project directory already exists' }
    }
    const setup = await install(projectPath)
    return { ok: isSetUp(setup), status: setup.status, projectPath, setup, error: setup.error }
  }

  return {
    createNuvroProjectAtPath,

    /** An existing folder is taken as it is. */
    async ensureNuvroProjectAtPath(path: string): Promise<ProjectFolderResult> {
      if (!isPath(path)) return NO_PATH
      const projectPath = resolve(path)
      const made = await makeFolder(projectPath)
      if (made === 'no parent') return { ...NO_PARENT, projectPath }
      if (made === 'exists' && !(await isDirectoryAsync(projectPath))) {
        const error = 'project path exists but is not a directory'
        return { ok: false, status: 'invalid_project', projectPath, error }
      }
      const created = made === 'created'
      const setup = await install(projectPath)
      if (!isSetUp(setup)) {
        const error = setup.error || 'could not prepare project setup'
        return { ok: false, status: setup.status, projectPath, setup, created, error }
      }
      const status = !setup.installed ? 'present' : created ? 'created' : 'installed'
      return { ok: true, status, projectPath, setup, created }
    },
  }
}

/** A name that every file system takes. */
export function safeProjectFolderName(name: string): string {
  const plain = name
    .replace(/[\\/:*?"<>|]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  const short = [...plain].slice(0, LONGEST_NAME).join('')
  return ['', '.', '..'].includes(short) ? 'Nuvro Project' : short
}

const NO_PATH: ProjectFolderResult = {
  ok: false,
  status: 'invalid_project',
  error: 'missing project path',
}
const NO_PARENT: ProjectFolderResult = {
  ok: false,
  status: 'invalid_project',
  error: 'parent directory does not exist',
}

const isPath = (path: unknown) => typeof path === 'string' && path !== ''
const isSetUp = ({ ok, status }: ProjectNuvroSetupResult) => ok && status === 'present'

async function makeFolder(path: string): Promise<'created' | 'exists' | 'no parent'> {
  try {
    await mkdir(path)
    return 'created'
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code === 'EEXIST') return 'exists'
    if (code === 'ENOENT' || code === 'ENOTDIR') return 'no parent'
    throw error
  }
}
