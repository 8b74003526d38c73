/** The product's command-line tool, and what it lays out in a project. */
import { app } from '../../../shell'
import { createNuvroCli, type NuvroCli } from '../../lib/productCli/nuvroCli'
import { createProjectSetup, type ProjectSetup } from '../../lib/projects/setup/projectSetup'
import type { EarlyAreas } from '..'

export interface ProductCliArea {
  nuvroCli: NuvroCli
  projectSetup: ProjectSetup
}

export function assembleProductCli({ application, launch, security }: EarlyAreas): ProductCliArea {
  const { appPath, env, home } = launch
  const { settings } = application
  const nuvroCli = createNuvroCli({
    home,
    env,
    settings,
    appFolder: appPath,
    findNodeBinaryAsync: async () => process.execPath,
    folderTrust: security.folderTrust,
  })
  const projectSetup = createProjectSetup({ home, env, settings, version: app.getVersion(), nuvroCli })
  return { nuvroCli, projectSetup }
}
