/**
 * On Linux the browser puts an icon for the host app on the person's desktop, without a name to be read. Clicking it
 * would open the browser without the application.
 */
import { readFile, rm } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { APP_ID } from './hostApp'

export async function removeDesktopIcon(): Promise<void> {
  if (process.platform !== 'linux') return
  await rm(join(await desktopFolder(), `chrome-${APP_ID}-Default.desktop`), { force: true })
}

/**
 * Returns the desktop's folder, which may have any name, in the person's language. The system's own program for this
 * reads the same file, but starting a program holds this process up while the first window is on its way.
 */
async function desktopFolder(): Promise<string> {
  const settings = process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
  const folders = await readFile(join(settings, 'user-dirs.dirs'), 'utf8').catch(() => '')
  const [, named = '$HOME/Desktop'] = /^XDG_DESKTOP_DIR="(.+)"/m.exec(folders) ?? []
  return named.replace(/^\$HOME/, homedir()).replace(/\\(.)/g, '$1')
}
