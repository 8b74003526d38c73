/** Creates project folders: where the person wants one, and the one that everybody gets. */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { CreateLocalProjectWithNuvroResult, DovuvuruStatusResult, Project } from '../../types'
import type { WriteLaunchTrace } from '../application/startup/launchTrace'
import { ignoreFailure } from '../base/async/outcomes'
import type { FolderTrust } from '../security/folderTrust/folderTrust'
import type { ProjectFolderResult } from './setup/projectFolders'
import type { ProjectSetup } from './setup/projectSetup'

export interface NewProjectsNeeds {
  home: string
  setup: ProjectSetup
  readProjectsAsync: () => Promise<Project[]>
  findLocalProject: (folder: string, projects: Project[]) => Promise<Project | undefined>
  upsertLocalProjectPathAsync: (path: string) => Promise<Project | null>
  writeLaunchTrace: WriteLaunchTrace
  /** What we have made ourselves brings nothing along. */
  trustFolder: FolderTrust['trust']
}

export function createNewProjects(needs: NewProjectsNeeds) {
  const { home, setup, writeLaunchTrace } = needs
  const defaultDovuvuruPath = join(home, 'dovuvuru')

  /** Puts the folder into the list when it stands, and says in the product's words what failed. */
  async function register(
    path: string,
    made: ProjectFolderResult,
    words: { notMade: string; notListed: string },
  ): Promise<CreateLocalProjectWithNuvroResult> {
    const { status, projectPath = path } = made
    const folder = { status, projectPath, setup: made.setup ?? null }
    if (!made.ok) {
      const error = made.error || made.setup?.error || words.notMade
      return { ok: false, ...folder, project: null, error }
    }
    const project = await needs.upsertLocalProjectPathAsync(projectPath)
    return { ok: project !== null, ...folder, project, ...(!project && { error: words.notListed }) }
  }

  return {
    /** Creates the folder, which must not exist yet. */
    async createLocalProjectAt(path: string): Promise<CreateLocalProjectWithNuvroResult> {
      const made = await setup.createNuvroProjectAtPath(path)
      if (made.ok) await ignoreFailure(() => needs.trustFolder(path))
      return register(path, made, {
        notMade: 'could not create project',
        notListed: 'could not register project',
      })
    },

    async ensureDovuvuruProjectAsync(): Promise<CreateLocalProjectWithNuvroResult> {
      const made = await setup.ensureNuvroProjectAtPath(defaultDovuvuruPath)
      if (made.created) await ignoreFailure(() => needs.trustFolder(defaultDovuvuruPath))
      const result = await register(defaultDovuvuruPath, made, {
        notMade: 'could not set up Dovuvuru',
        notListed: 'could not register Dovuvuru',
      })
      const { ok, status, projectPath, project, error } = result
      if (made.ok) {
        const projectId = project?.id ?? ''
        writeLaunchTrace('dovuvuru-ready', { ok, status, projectPath, registerProject: true, projectId })
      } else {
        writeLaunchTrace('dovuvuru-setup-failed', { status, projectPath, error })
      }
      return result
    },

    async readDovuvuruStatusAsync(): Promise<DovuvuruStatusResult> {
      const projectPath = defaultDovuvuruPath
      const nothing = { projectPath, setup: null, project: null }
      const invalid = { ok: false, status: 'invalid_project', ...nothing }
      try {
        if (!(await stat(projectPath)).isDirectory()) {
          return { ...invalid, exists: true, error: 'dovuvuru path exists but is not a directory' }
        }
      } catch (error) {
        const { code, message } = error as NodeJS.ErrnoException
        if (code === 'ENOENT') return { ok: true, status: 'missing', exists: false, ...nothing }
        return { ...invalid, exists: false, error: message }
      }
      const status = await setup.projectNuvroSetupStatus(projectPath)
      const project = await needs.findLocalProject(projectPath, await needs.readProjectsAsync())
      return {
        ok: status.ok,
        status: status.status,
        exists: true,
        projectPath,
        setup: status,
        project: project ?? null,
        ...(status.error && { error: status.error }),
      }
    },
  }
}
