/**
 * On Linux the browser puts an icon for the host app on the person's desktop, without a name to be read. It would open the
 * browser without the application.
 */
import { rm } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { outputOf } from '../command'
import { APP_ID } from './hostApp'

export async function removeDesktopIcon(): Promise<void> {
  if (process.platform !== 'linux') return
  // The folder may have any name, in the person's language.
  const named = await outputOf({ program: 'xdg-user-dir', args: ['DESKTOP'] }).catch(() => '')
  await rm(join(named.trim() || join(homedir(), 'Desktop'), `chrome-${APP_ID}-Default.desktop`), {
    force: true,
  })
}
