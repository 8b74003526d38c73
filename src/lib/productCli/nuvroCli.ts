/**
 * The product's command-line tool as this application sees it: found, started, asked whether it works, and shown as
 * command lines. Whoever talks to the tool does it through here.
 */
import type { Settings } from '../application/settings'
import { createCliCommandLines } from './cliCommandLines'
import { type AppRuntime, createCliLaunch } from './cliLaunch'
import { createCliLocation } from './cliLocation'
import { createCliPathEnv } from './cliPathEnv'
import { createCliReadiness } from './cliReadiness'
import { createCliRuns } from './cliRuns'

export interface NuvroCliNeeds {
  home: string
  env: NodeJS.ProcessEnv
  settings: Pick<Settings, 'nuvroCliCheckout'>
  /** The folder that holds the application's code. */
  appFolder: string
  /** The script runtime on this machine; never fails. */
  findNodeBinaryAsync: () => Promise<string>
  appRuntime?: AppRuntime
}

export type NuvroCli = ReturnType<typeof createNuvroCli>

export function createNuvroCli(needs: NuvroCliNeeds) {
  const { settings, appRuntime = { command: process.execPath, env: {} } } = needs
  const location = createCliLocation({ ...needs, ...settings })
  const launching = createCliLaunch({ ...needs, location, appRuntime })
  const agentPathEnv = createCliPathEnv(needs)
  const runs = createCliRuns({ ...location, ...launching, agentPathEnv })

  return {
    ...location,
    ...launching,
    ...runs,
    ...createCliReadiness({ location, ...runs }),
    ...createCliCommandLines({ ...needs, location, appRuntime }),
    agentPathEnv,
  }
}
