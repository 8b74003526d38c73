import type { MainBridge } from '../../../bridge/main'
import type { Updater } from '../../lib/updates/updater'

export interface UpdatesNeeds {
  bridge: MainBridge
  updater: Pick<Updater, 'updateStatus' | 'checkForUpdatesNow' | 'installUpdate'>
}

export function updatesFeature({ bridge, updater }: UpdatesNeeds): void {
  bridge.handle('getUpdateStatus', () => updater.updateStatus())
  bridge.handle('checkForUpdates', () => updater.checkForUpdatesNow())
  bridge.handle('installUpdate', () => updater.installUpdate())
}
