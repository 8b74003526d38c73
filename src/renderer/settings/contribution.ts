import { type Contribution, whileOpen } from '../frame'
import { SettingsDialog } from './SettingsDialog'

export const contribution: Contribution = {
  overlays: [whileOpen('settings', SettingsDialog)],
  shortcuts: [{ key: ',', run: workbench => workbench.dialogs.openSettings() }],
  chatHooks: workbench => ({
    receiptActions: { 'open-settings': async () => workbench.dialogs.openSettings('computer') },
  }),
}
