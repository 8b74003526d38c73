/** The scripts that run in every document of a window before the page's own. */
import { readFile } from 'node:fs/promises'
import type { PageStart } from './page/start'
import { awaitApplication, joinWorlds } from './page/worlds'

/**
 * How a window's page runs. What is fixed here is so in every window; a window may say it again, so that whoever reads
 * its settings sees it.
 */
export interface WebPreferences {
  /** The application's script, bundled into one file. It alone can send messages. */
  preload: string
  /** What that script finds in its `process.argv`. */
  additionalArguments?: string[]
  /** The environment variables that it finds in its `process.env`. */
  environment?: string[]
  /** False keeps timers and painting going at full pace while nobody looks. */
  backgroundThrottling?: boolean
  contextIsolation?: true
  nodeIntegration?: false
  nodeIntegrationInSubFrames?: false
  nodeIntegrationInWorker?: false
  sandbox?: true
  webSecurity?: true
  allowRunningInsecureContent?: false
  experimentalFeatures?: false
  webviewTag?: false
  plugins?: true
}

/** The world of the application's script, and the name under which it notifies us there. */
export const APPLICATION_WORLD = 'application'
export const NOTIFY = 'notifyShell'

/** Runs in the page's own world. */
export const pageScript = `(${awaitApplication})(globalThis, document, ${joinWorlds})`

export async function applicationScript(
  { preload, additionalArguments = [], environment = [] }: WebPreferences,
  server: string,
): Promise<string> {
  const start: PageStart = {
    argv: [process.execPath, ...additionalArguments],
    env: Object.fromEntries(
      environment.flatMap(name => (name in process.env ? [[name, process.env[name]!]] : [])),
    ),
    platform: process.platform,
    server,
  }
  return `globalThis.pageStart = ${JSON.stringify(start)};\n${await readFile(preload, 'utf8')}`
}
