/** The person's account: who they are, how they sign in, and what every window learns of it. */
import { app, shell } from '../../shell'
import { configurationFeature } from '../features/account/configuration'
import { externalLinksFeature } from '../features/account/externalLinks'
import { signInFeature } from '../features/account/signIn'
import { type Account, createAccount } from '../lib/account/account'
import { createBrowserSignIn } from '../lib/account/browserSignIn'
import { createExternalLinks, type ExternalLinks } from '../lib/account/externalLinks'
import { createMacLinks } from '../lib/account/macLinks'
import { isLocalPreview } from '../lib/application/startup/localPreview'
import type { EarlyAreas } from '.'
import { accountSlots } from './slots'

export interface AccountArea extends Account {
  links: ExternalLinks
  /** Takes links of the `nuvro` scheme. */
  handleNuvroAuthUrl(url: string): unknown
}

export function assembleAccount(areas: EarlyAreas): AccountArea {
  const { backend } = areas
  const { appPath, env, files, home, isPackaged, machine, telemetry } = areas.launch
  const { folders, runProcessCapture, settings } = areas.application
  const { bridge } = areas.security
  const { logTelemetry } = telemetry
  const neighbours = accountSlots(areas)

  const account = createAccount({
    home,
    env,
    settings,
    isPackaged,
    ensureTarquenDirAsync: folders.ensureTarquenDirAsync,
    queueFileOperation: files.queueFileOperation,
    logTelemetry,
    backend,
    neighbours,
  })
  // A new home folder gets its first files while the browser comes up. Whoever needs them hears what went wrong.
  account.defaultConfigCwdAsync().catch(() => {})

  const links = createExternalLinks({ openExternal: shell.openExternal })
  const signIn = createBrowserSignIn({
    settings,
    apiJson: backend.apiJson,
    openOrdinaryExternal: links.openOrdinaryExternal,
    saveNuvroCreds: account.saveNuvroCreds,
  })
  const receiveLinks = createMacLinks({
    machine,
    folder: app.getPath('userData'),
    command: [process.execPath, ...process.execArgv, process.argv[1]!],
    runProcessCapture,
  })
  configurationFeature({
    bridge,
    account,
    neighbours,
    recheckNuvroCli: areas.productCli.nuvroCli.recheckNuvroCli,
    prewarmNuvro2CloudConnection: backend.prewarmNuvro2CloudConnection,
  })
  externalLinksFeature({ bridge, links })
  const { handleNuvroAuthUrl } = signInFeature({
    bridge,
    account,
    signIn,
    // The links stay with the installed application.
    receiveLinks: async () => !isLocalPreview(appPath) && receiveLinks(),
    mainAppWindows: areas.windows.mainAppWindows,
    neighbours,
    logTelemetry,
  })
  return { ...account, links, handleNuvroAuthUrl }
}
