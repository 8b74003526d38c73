import type { dialog, Menu, systemPreferences } from '../../../../shell'
import type { StripWindowShell } from '../stripWindow'

/** Whatever is said about passwords is said by the shell, never by a page of the application. */
export interface PasswordShell extends StripWindowShell {
  dialog: Pick<typeof dialog, 'showMessageBox' | 'showOpenDialog'>
  Menu: Pick<typeof Menu, 'buildFromTemplate'>
  systemPreferences: typeof systemPreferences
}
