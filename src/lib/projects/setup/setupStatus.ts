import { stat } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import type { ProjectNuvroSetupStatus } from '../../../types'
import { isDirectoryAsync } from '../../base/files/fileProbes'

/** A status of this part always tells which folder it is about. */
export type SetupStatus = ProjectNuvroSetupStatus & { projectPath: string }

/** Whether a folder is set up as a project, or can be. */
export async function setupStatusOf(path: unknown, setupVersion: string): Promise<SetupStatus> {
  const projectPath = typeof path === 'string' && path ? resolve(path) : ''
  const invalid = { ok: false, status: 'invalid_project', projectPath, setupVersion }
  if (!projectPath || !(await isDirectoryAsync(projectPath))) {
    return { ...invalid, nuvroPath: '', error: 'project path is not an existing directory' }
  }
  const nuvroPath = join(projectPath, 'nuvro')
  try {
    if (!(await stat(nuvroPath)).isDirectory()) throw new Error('nuvro exists but is not a directory')
    return { ok: true, status: 'present', projectPath, nuvroPath, setupVersion }
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') {
      return { ok: true, status: 'missing', projectPath, nuvroPath, setupVersion }
    }
    return { ...invalid, nuvroPath, error: (error as Error).message }
  }
}
