/** Installing the tools that the person lacks. */
import { join } from 'node:path'
import { app } from '../../../shell'
import { installersFeature } from '../../features/productCli/installers'
import { createBootstrapInstall } from '../../lib/productCli/installers/installBootstrapTool'
import type { Areas } from '..'

export function assembleInstallers({ application, engines, productCli, security }: Areas): void {
  installersFeature({
    bridge: security.bridge,
    isTrustedSender: security.isTrustedSender,
    hasBootstrapInstallerConfirmation: security.confirmations.hasBootstrapInstallerConfirmation,
    installBootstrapTool: createBootstrapInstall({
      settings: application.settings,
      logFolder: join(app.getPath('userData'), 'bootstrap-logs'),
      agentPathEnv: application.agentPathEnv,
      defaultSpawnCwdAsync: application.folders.defaultSpawnCwdAsync,
      runProcessCapture: application.runProcessCapture,
    }),
    forgetReadiness() {
      productCli.nuvroCli.forgetNuvroCliReadiness()
      engines.clearCliReadinessCache()
    },
  })
}
