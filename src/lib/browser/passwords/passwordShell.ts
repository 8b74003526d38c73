import type { dialog, Menu, systemPreferences } from '../../../../shell'
import type { StripWindowShell } from '../stripWindow'

/** All dialogs about passwords are the shell's, never a page's of the application. */
export interface PasswordShell extends StripWindowShell {
  dialog: Pick<typeof dialog, 'showMessageBox' | 'showOpenDialog'>
  Menu: Pick<typeof Menu, 'buildFromTemplate'>
  systemPreferences: typeof systemPreferences
}
