import { Settings } from 'lucide-react'
import { type Contribution, shortcut, whileOpen } from '../frame'
import { SettingsDialog } from './SettingsDialog'

export const contribution: Contribution = {
  overlays: [whileOpen('settings', SettingsDialog)],
  shortcuts: [{ key: ',', run: workbench => workbench.dialogs.openSettings() }],
  commands: [
    {
      label: 'Open settings',
      Icon: Settings,
      shortcut: shortcut(','),
      run: ({ dialogs }) => dialogs.openSettings(),
    },
  ],
  chatHooks: workbench => ({
    receiptActions: { 'open-settings': async () => workbench.dialogs.openSettings('computer') },
  }),
}
