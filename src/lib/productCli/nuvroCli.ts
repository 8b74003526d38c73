/**
 * The product's command-line tool as this application sees it: found, started, asked whether it works, and shown as
 * command lines. Whoever talks to the tool does it through here.
 */
import type { Settings } from '../application/settings'
import { refuseForeignFolders } from '../projects/ownFolders'
import { type FolderTrust, TEAM_NOT_TRUSTED } from '../security/folderTrust/folderTrust'
import { createCliCommandLines } from './cliCommandLines'
import { type AppRuntime, createCliLaunch, type NuvroCliLaunch } from './cliLaunch'
import { createCliLocation } from './cliLocation'
import { createCliPathEnv } from './cliPathEnv'
import { createCliReadiness } from './cliReadiness'
import { createCliRuns } from './cliRuns'
import { startsEngines } from './startsEngines'

export interface NuvroCliNeeds {
  home: string
  env: NodeJS.ProcessEnv
  settings: Pick<Settings, 'nuvroCliCheckout'>
  /** The folder that holds the application's code. */
  appFolder: string
  /** The script runtime on this machine; never fails. */
  findNodeBinaryAsync: () => Promise<string>
  appRuntime?: AppRuntime
  folderTrust: Pick<FolderTrust, 'mayStartTeam' | 'gitEnv'>
}

export type NuvroCli = ReturnType<typeof createNuvroCli>

export function createNuvroCli(needs: NuvroCliNeeds) {
  const { settings, folderTrust, appRuntime = { command: process.execPath, env: {} } } = needs
  const location = createCliLocation({ ...needs, ...settings })
  const launching = createCliLaunch({ ...needs, location, appRuntime })
  const agentPathEnv = createCliPathEnv(needs)
  const runs = createCliRuns({ ...location, ...launching, agentPathEnv, enterFolder })

  /**
   * Answers what keeps git there from the folder's own programs. Fails where engines would work that mustn't, and where the
   * tool would follow a link out of the project.
   */
  async function enterFolder(folder: string, args: string[]): Promise<NodeJS.ProcessEnv> {
    if (startsEngines(args) && !(await folderTrust.mayStartTeam(folder))) throw new Error(TEAM_NOT_TRUSTED)
    // The person may keep these folders elsewhere, and is asked about that.
    await refuseForeignFolders(folder).catch(async refusal => {
      if (!(await folderTrust.mayStartTeam(folder))) throw refusal
      await refuseForeignFolders(folder)
    })
    return folderTrust.gitEnv(folder)
  }

  /** How the tool at this path is started to work in a folder. Fails where it mustn't. */
  async function nuvroCliLaunchAsync(path: string, args: string[], folder: string): Promise<NuvroCliLaunch> {
    const quiet = await enterFolder(folder, args)
    const launch = await launching.nuvroCliLaunchAsync(path, args)
    return { ...launch, env: { ...quiet, ...launch.env } }
  }

  return {
    ...location,
    ...launching,
    nuvroCliLaunchAsync,
    /** How the copy that was found is started to work in a folder. `env` is the child's whole environment. */
    async launchIn(folder: string, args: string[]): Promise<NuvroCliLaunch> {
      const launch = await nuvroCliLaunchAsync(location.nuvroCliBin(), args, folder)
      return { ...launch, env: { ...agentPathEnv(), ...launch.env, NODE_NO_WARNINGS: '1' } }
    },
    ...runs,
    ...createCliReadiness({ location, ...runs }),
    ...createCliCommandLines({ ...needs, location, appRuntime }),
    agentPathEnv,
  }
}
