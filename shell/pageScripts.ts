/** The scripts that run in every document of a window before the page's own. */
import { readFileSync } from 'node:fs'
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

/**
 * The application's script for pages whose line ends at the given address. Fails at once when there is no such file.
 */
export function applicationScript(preferences: WebPreferences): (server: string) => string {
  const { preload, additionalArguments = [], environment = [] } = preferences
  const script = readFileSync(preload, 'utf8')
  const argv = [process.execPath, ...additionalArguments]
  const known = environment.filter(name => process.env[name] !== undefined)
  const env = Object.fromEntries(known.map(name => [name, process.env[name]!]))
  return server => {
    const start: PageStart = { argv, env, platform: process.platform, server }
    return `globalThis.pageStart = ${JSON.stringify(start)};\n${script}`
  }
}
