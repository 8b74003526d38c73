/** Updates are prepared beside the application folder, so that installing one is two renames on one volume. */
import { readFileSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import { isPidAlive } from '../../base/process/processIdentity'

export function stagingFor(appPath: string) {
  const folder = join(dirname(resolve(appPath)), `.${basename(appPath)}.update`)
  return {
    folder,
    download: join(folder, 'download.tgz'),
    next: join(folder, 'next'),
    previous: join(folder, 'previous'),
    /** Exists from the application's exit until the folders are swapped. */
    installerPid: join(folder, 'installer.pid'),
  }
}

/** The script that starts an application folder. */
export const mainScriptOf = (appPath: string): string => join(appPath, 'dist/main.js')

export function isInstallerAtWork(appPath: string): boolean {
  try {
    return isPidAlive(Number(readFileSync(stagingFor(appPath).installerPid, 'utf8')))
  } catch {
    return false
  }
}
