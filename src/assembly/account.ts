import { shell } from '../../shell'
import { configurationFeature } from '../features/account/configuration'
import { externalLinksFeature } from '../features/account/externalLinks'
import { signInFeature } from '../features/account/signIn'
import { createAccount } from '../lib/account/account'
import { createBrowserSignIn } from '../lib/account/browserSignIn'
import type { NuvroCredentials } from '../lib/account/credentials'
import { createExternalLinks } from '../lib/account/externalLinks'
import { noNeighbours } from '../lib/account/neighbours'
import type { Engines } from '../lib/engines/engines'
import type { Launch } from '../main'
import type { Services } from './services'
import type { Trust } from './trust'

/** The person's account: who they are, how they sign in, and what every window learns of it. */
export function assembleAccount(launch: Launch, trust: Trust, services: Services, engines: () => Engines) {
  const { files, platform, telemetry } = launch
  const { bridge, openWindows } = trust
  const neighbours = {
    ...noNeighbours,
    engines: {
      checkCliReadiness: () => engines().checkCliReadiness(),
      checkCliReadinessAsync: (credentials?: NuvroCredentials) =>
        engines().checkCliReadinessAsync(credentials),
    },
    projects: { ...noNeighbours.projects, ...services.projectPaths },
  }
  const account = createAccount({ ...launch, ...files, ...telemetry, ...services, neighbours })
  // A new home folder gets its first files while the browser comes up. Whoever needs them hears what went wrong.
  account.defaultConfigCwdAsync().catch(() => {})

  const links = createExternalLinks({ openExternal: shell.openExternal, platform, ...services })
  const signIn = createBrowserSignIn({ ...links, ...account, ...services, ...services.backend })
  configurationFeature({ bridge, account, neighbours, ...services.backend })
  externalLinksFeature({ bridge, links })
  const { handleNuvroAuthUrl } = signInFeature({
    bridge,
    account,
    signIn,
    windows: openWindows,
    neighbours,
    ...telemetry,
  })
  return { account, links, handleNuvroAuthUrl }
}
