/** This computer as a worker for a business. Loads at the first request, and does nothing by itself. */
import { join } from 'node:path'
import { localFleetFeature } from '../../features/homePlayer/localFleet'
import type { LocalFleet } from '../../lib/homePlayer/fleet/localFleet'
import type { Areas } from '..'

export function assembleLocalFleet(areas: Areas): void {
  const { bridge, isTrustedSender } = areas.security
  let loaded: Promise<LocalFleet> | undefined

  async function load(): Promise<LocalFleet> {
    const { createLocalFleet } = await import('../../lib/homePlayer/fleet/localFleet')
    const { getHomePlayer } = await areas.homePlayer.teammate()
    return createLocalFleet({
      folder: join(areas.launch.dataFolder, 'local-fleet'),
      apiJson: areas.backend.apiJson,
      loadAccount: areas.account.loadLocalFleetAccount,
      readProjectsAsync: areas.projects.readProjectsAsync,
      businesses: areas.cloudProjects.localCloudBusinesses,
      getHomePlayer,
    })
  }

  localFleetFeature({ bridge, isTrustedSender, fleet: () => (loaded ??= load()) })
}
