/**
 * Makes a folder a project of the product: with the command-line tool where a person asked for it, with a fixed
 * skeleton where nothing may be started or the tool fails. Existing files are never overwritten.
 */
import type { ProjectNuvroSetupResult, ProjectNuvroSetupStatus } from '../../../types'
import type { Settings } from '../../application/settings'
import type { NuvroCli } from '../../productCli/nuvroCli'
import { createNuvroInit } from './nuvroInit'
import { createProjectFolders } from './projectFolders'
import { type SetupStatus, setupStatusOf } from './setupStatus'
import { addMissingTaskProjection, layStaticSkeleton } from './staticSkeleton'

export interface ProjectSetupNeeds {
  home: string
  env: NodeJS.ProcessEnv
  settings: Pick<Settings, 'nuvroCliCheckout'>
  /** The application's; empty when it can't be told. */
  version: string
  nuvroCli: Pick<NuvroCli, 'nuvroCliBin' | 'spawnNuvroCliAsync' | 'agentPathEnv'>
  initTimeoutMs?: number
}

export type ProjectSetup = ReturnType<typeof createProjectSetup>

export function createProjectSetup(needs: ProjectSetupNeeds) {
  const setupVersion = `desktop-${needs.version || 'unknown'}-project-setup-v1`
  const { runNuvroInit } = createNuvroInit({ ...needs, ...needs.settings })
  const statusOf = (path: unknown) => setupStatusOf(path, setupVersion)

  async function installStaticSkeleton({ projectPath }: SetupStatus): Promise<ProjectNuvroSetupResult> {
    const createdFiles = await layStaticSkeleton(projectPath, setupVersion)
    return { ...(await statusOf(projectPath)), installed: true, createdFiles, mode: 'skeleton' }
  }

  /** Gives a folder that isn't a project yet its setup. */
  async function installNuvroProjectSetup(path: string): Promise<ProjectNuvroSetupResult> {
    const before = await statusOf(path)
    if (!before.ok || before.status !== 'missing') {
      const reason = before.status === 'present' ? 'already_present' : before.error || 'not_installable'
      return { ...before, installed: false, reason, createdFiles: [] }
    }
    if (await runNuvroInit(before.projectPath)) {
      const after = await statusOf(before.projectPath)
      if (after.status === 'present') {
        const createdFiles = addMissingTaskProjection(after.projectPath)
        return { ...after, installed: true, createdFiles, mode: 'cli' }
      }
    }
    return installStaticSkeleton(before)
  }

  return {
    projectNuvroSetupStatus: (path: string): Promise<ProjectNuvroSetupStatus> => statusOf(path),
    installNuvroProjectSetup,

    /** Fills in what is missing, and starts no program: for start-up, and while the application works. */
    async ensureBundledNuvroProjectSetup(path: string): Promise<ProjectNuvroSetupResult> {
      const status = await statusOf(path)
      if (status.ok) return installStaticSkeleton(status)
      throw new Error(`Could not initialize Nuvro in ${status.projectPath}: ${status.error}`)
    },

    ...createProjectFolders(installNuvroProjectSetup),
  }
}
