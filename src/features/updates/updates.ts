import type { MainBridge } from '../../../bridge/main'
import { refuse } from '../../lib/base/answers'
import type { PageMessage } from '../../lib/security/pages'
import type { Updater } from '../../lib/updates/updater'

export interface UpdatesNeeds {
  bridge: MainBridge
  updater: Pick<Updater, 'updateStatus' | 'checkForUpdatesNow' | 'installUpdate'>
  /** Asked first, as a restart ends running work. */
  mayRestart: (asking: PageMessage) => Promise<boolean>
}

export function updatesFeature({ bridge, updater, mayRestart }: UpdatesNeeds): void {
  bridge.handle('getUpdateStatus', () => updater.updateStatus())
  bridge.handle('checkForUpdates', () => updater.checkForUpdatesNow())
  bridge.handle('installUpdate', async (_, message) =>
    updater.updateStatus().status !== 'downloaded' || (await mayRestart(message))
      ? updater.installUpdate()
      : refuse('Nothing was ended. The update waits until you restart.'),
  )
}
