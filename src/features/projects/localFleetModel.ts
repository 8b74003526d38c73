import type { MainBridge } from '../../../bridge/main'
import type { ProjectsNeighbours } from '../../lib/projects/neighbours'
import type { PageMessage } from '../../lib/security/pages'
import type { HomePlayerStatus } from '../../types'

export interface LocalFleetModelNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  neighbours: Pick<ProjectsNeighbours, 'homePlayer'>
}

/** Puts the on-device model on this computer, if it can run here. */
export function localFleetModelFeature(needs: LocalFleetModelNeeds): void {
  const { bridge, isTrustedSender, neighbours } = needs

  bridge.handle('installLocalFleetModel', async (_, message): Promise<HomePlayerStatus> => {
    if (!isTrustedSender(message)) return { state: 'unsigned', installBlocked: 'Untrusted window.' }
    return neighbours.homePlayer.sign()
  })
}
