/** Research campaigns, which the command-line tool runs in a project's folder. */
import { join } from 'node:path'
import { zeroDizevudiFeature } from '../../features/apps/zeroDizevudi'
import { createCampaignProcesses } from '../../lib/apps/zeroDizevudi/campaignProcesses'
import { createAskModel } from '../../lib/apps/zeroDizevudi/team/askModel'
import { createLabPublisher } from '../../lib/apps/zeroDizevudi/townLab/labPublisher'
import { createZeroDizevudi, type ZeroDizevudi } from '../../lib/apps/zeroDizevudi/zeroDizevudi'
import type { Areas } from '..'

export function assembleZeroDizevudi(areas: Areas): Pick<ZeroDizevudi, 'projectCampaigns'> {
  const { account, docs, productCli, projects, security } = areas
  const { appPath, dataFolder, env, files } = areas.launch
  const { runProcessCapture, settings } = areas.application

  const campaigns = createZeroDizevudi({
    indexFile: join(dataFolder, 'zero-dizevudi.json'),
    logDir: join(dataFolder, 'zero-dizevudi'),
    queueFileOperation: files.queueFileOperation,
    changeMarkdown: docs.store.changeMarkdown,
    processes: createCampaignProcesses({
      env,
      appFolder: appPath,
      checkouts: [settings.nuvroCliCheckout],
      nuvroCli: productCli.nuvroCli,
      runProcessCapture,
    }),
    askModel: createAskModel(areas.engines.forOneRun.claude.ask),
    publishLab: createLabPublisher({
      getToken: async () => (await account.loadNuvroCredsAsync()).token || env.TARQUEN_AUTH_TOKEN || '',
      backendUrl: settings.backendUrl,
    }),
    whoIsIn: account.whoIsIn,
  })
  zeroDizevudiFeature({
    bridge: security.bridge,
    isTrustedSender: security.isTrustedSender,
    safeProjectPathAsync: projects.safeProjectPathAsync,
    campaigns,
  })
  return { projectCampaigns: campaigns.projectCampaigns }
}
