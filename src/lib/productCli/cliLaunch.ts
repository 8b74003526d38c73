import { type CliLocation, isEntryScript } from './cliLocation'

export interface NuvroCliLaunch {
  command: string
  args: string[]
  /** What this launch adds to the child's environment. */
  env: NodeJS.ProcessEnv
}

/** The program that runs the application itself, and the variables that make it run a plain script instead. */
export interface AppRuntime {
  command: string
  env: Record<string, string>
}

export interface CliLaunchNeeds {
  location: CliLocation
  appRuntime: AppRuntime
  /** The script runtime on this machine. */
  findNodeBinaryAsync: () => Promise<string>
}

export function createCliLaunch({ location, appRuntime, findNodeBinaryAsync }: CliLaunchNeeds) {
  const isOwnScript = (path: string) => isEntryScript(path) && !location.isBundledNuvroCli(path)

  /** How the tool at this path is started. Only the application's own runtime is sure to run its own copy. */
  function nuvroCliLaunch(path: string, args: string[] = [], scriptRuntime = ''): NuvroCliLaunch {
    if (!isEntryScript(path)) return { command: path, args, env: {} }
    if (scriptRuntime && isOwnScript(path)) return { command: scriptRuntime, args: [path, ...args], env: {} }
    return { command: appRuntime.command, args: [path, ...args], env: appRuntime.env }
  }

  return {
    nuvroCliLaunch,
    nuvroCliLaunchAsync: async (path: string, args: string[]): Promise<NuvroCliLaunch> =>
      nuvroCliLaunch(path, args, isOwnScript(path) ? await findNodeBinaryAsync() : ''),
  }
}
