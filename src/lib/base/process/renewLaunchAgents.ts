/**
 * For each start of the application. A launch agent names the Node.js and the copy of the application that installed it,
 * which an update or a move may take away, that day's environment, and its project.
 */
import { readdir, rm, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { ignoreFailure } from '../async/outcomes'
import { codeOf, ifMissing } from '../errors'
import { pathExistsAsync } from '../files/fileProbes'
import { type AgentFile, replaceAgent } from './changeLaunchAgent'
import {
  type AgentRuntime,
  type Launchctl,
  launchAgentsFolder,
  readLaunchAgent,
  renewedPlist,
} from './launchAgent'

export interface Runtime extends Omit<AgentRuntime, 'script'> {
  /** The folder of this copy's scripts. */
  scripts: string
}

export async function renewLaunchAgents(home: string, runtime: Runtime, launchctl: Launchctl): Promise<void> {
  const folder = launchAgentsFolder(home)
  const names = (await readdir(folder).catch(ifMissing)) ?? []
  for (const name of names.filter(name => name.endsWith('.plist'))) {
    const agent = { home, label: name.slice(0, -'.plist'.length), path: join(folder, name) }
    await ignoreFailure(() => renew(agent, runtime, launchctl))
  }
}

async function renew(
  agent: Omit<AgentFile, 'plist'>,
  { scripts, ...runtime }: Runtime,
  launchctl: Launchctl,
): Promise<void> {
  const installed = await readLaunchAgent(agent.path)
  const script = installed?.script && (await ownScript(installed.script, scripts))
  if (!script) return
  const project = installed.valueAfter('--project')
  if (project && (await hasGone(project))) {
    await launchctl.bootout(agent.label)
    return rm(agent.path, { force: true })
  }
  const plist = renewedPlist(installed.plist, { ...runtime, script })
  if (plist !== installed.plist)
    await replaceAgent({ ...agent, plist }, await launchctl.print(agent.label), launchctl)
}

/** Another copy's agent is its own, unless that copy has gone. */
async function ownScript(script: string, scripts: string): Promise<string | undefined> {
  const own = join(scripts, basename(script))
  const isOurs = script === own || (!(await pathExistsAsync(script)) && (await pathExistsAsync(own)))
  return isOurs ? own : undefined
}

/** What lies on a disk that isn't connected, or where the system lets nobody look, may still be there. */
async function hasGone(project: string): Promise<boolean> {
  if (project.startsWith('/Volumes/') || !(await pathExistsAsync(dirname(project)))) return false
  return stat(project).then(
    () => false,
    error => codeOf(error) === 'ENOENT',
  )
}
