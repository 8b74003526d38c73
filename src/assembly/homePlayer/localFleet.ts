/** This computer as a worker for a business. It loads at the first request, and does nothing by itself. */
import { join } from 'node:path'
import { localFleetFeature } from '../../features/homePlayer/localFleet'
import { loadLocalFleetAccount } from '../../lib/account/localFleetAccount'
import { tarquenDir } from '../../lib/application/dataFolder'
import type { LocalFleet } from '../../lib/homePlayer/fleet/localFleet'
import type { Areas } from '..'

export function assembleLocalFleet(areas: Areas): void {
  const { getConfigPayloadAsync, loadNuvroCredsAsync } = areas.account
  const { bridge, isTrustedSender } = areas.security
  const { apiJson } = areas.backend
  let loaded: Promise<LocalFleet> | undefined

  async function load(): Promise<LocalFleet> {
    const { createLocalFleet } = await import('../../lib/homePlayer/fleet/localFleet')
    const { getHomePlayer } = await areas.homePlayer.teammate()
    return createLocalFleet({
      folder: join(tarquenDir(areas.launch.home), 'local-fleet'),
      apiJson,
      loadAccount: () => loadLocalFleetAccount({ getConfigPayloadAsync, loadNuvroCredsAsync, apiJson }),
      readProjectsAsync: areas.projects.readProjectsAsync,
      businesses: areas.cloudProjects.localCloudBusinesses,
      getHomePlayer,
    })
  }

  localFleetFeature({ bridge, isTrustedSender, fleet: () => (loaded ??= load()) })
}
