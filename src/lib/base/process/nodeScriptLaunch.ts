/** How one of the application's own scripts is started. The script's path goes first among the arguments. */
export interface ScriptLaunch {
  command: string
  /** What this launch needs on top of the agent environment. */
  env: Record<string, string>
  /** The application's own executable runs the script. */
  viaApp: boolean
}

export interface ScriptLaunchOptions {
  /** The script runtime that the caller found on this machine. */
  nodeBin?: string
  appExecutable?: string
  insideApp?: boolean
}

const APP_ARCHIVE = 'app.asar'

/**
 * A packed application keeps its scripts in one archive that only its own executable can read, so that executable
 * runs them, switched into plain script mode. Every other script runs on the runtime found on the machine.
 */
export function nodeScriptLaunch(scriptPath: string, options: ScriptLaunchOptions = {}): ScriptLaunch {
  const { nodeBin, appExecutable = process.execPath, insideApp = 'electron' in process.versions } = options
  if (insideApp && appExecutable && insideAppArchive(scriptPath)) {
    return { command: appExecutable, env: { ELECTRON_RUN_AS_NODE: '1' }, viaApp: true }
  }
  return { command: nodeBin || 'node', env: {}, viaApp: false }
}

/** The unpacked folder beside the archive doesn't count: any runtime can read it. */
export const insideAppArchive = (scriptPath: string) => scriptPath.split(/[\\/]+/).includes(APP_ARCHIVE)
