/** The folders in which the system keeps things for the person who runs the application. */
import { existsSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export type PathName = 'home' | 'appData' | 'userData' | 'temp' | 'downloads'

/** The folder of the application's manifest. */
export const appPath = packageFolder(dirname(fileURLToPath(import.meta.url)))

/**
 * The application's own folder below `appData`. It is needed before the application has set its name, and must not
 * change afterwards.
 */
const OWN_FOLDER = 'Nuvro'

const chosen = new Map<PathName, string>()

export function getPath(name: PathName): string {
  const path = chosen.get(name)
  if (path) return path
  switch (name) {
    case 'home':
      return homedir()
    case 'temp':
      return tmpdir()
    case 'downloads':
      return join(getPath('home'), 'Downloads')
    case 'appData':
      return appData()
    case 'userData':
      return join(getPath('appData'), OWN_FOLDER)
  }
}

export function setPath(name: PathName, path: string): void {
  chosen.set(name, path)
}

function appData(): string {
  const home = getPath('home')
  if (process.platform === 'darwin') return join(home, 'Library', 'Application Support')
  if (process.platform === 'win32') return process.env.APPDATA || join(home, 'AppData', 'Roaming')
  return process.env.XDG_CONFIG_HOME || join(home, '.config')
}

function packageFolder(folder: string): string {
  return existsSync(join(folder, 'package.json')) || folder === dirname(folder)
    ? folder
    : packageFolder(dirname(folder))
}
