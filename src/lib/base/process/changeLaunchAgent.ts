/**
 * Installs, loads and removes launch agents. launchd keeps what it once loaded, whatever becomes of the file, so a change
 * is carried through to it: what is installed is what runs.
 */
import { mkdir, readdir, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { sleep } from '../async/sleep'
import { ifMissing } from '../errors'
import { readTextOrEmpty } from '../files/fileProbes'
import { writeFileAtomic } from '../files/writeFileAtomic'
import {
  type Launchctl,
  type LaunchctlResult,
  launchAgentLogs,
  launchAgentsFolder,
  renewedPlist,
} from './launchAgent'

export type AgentStep = 'install' | 'uninstall' | 'load' | 'unload'

export interface AgentFile {
  home: string
  label: string
  path: string
  plist: string
}

const UNDER_WAY = 'A run is under way, which a change would end. Try again when it is over.'

/** An installation wins over a removal, and loading over unloading. Answers what launchd said, where it was asked. */
export async function changeLaunchAgent(
  agent: AgentFile,
  isAsked: (step: AgentStep) => unknown,
  launchctl: Launchctl,
): Promise<LaunchctlResult | null> {
  const unload = () => (isAsked('unload') ? launchctl.bootout(agent.label) : null)
  if (isAsked('install')) return install(agent, Boolean(isAsked('load')), launchctl)
  if (isAsked('uninstall')) {
    const unloaded = await unload()
    await rm(agent.path, { force: true })
    return unloaded
  }
  return isAsked('load') ? load(agent, launchctl) : unload()
}

/** For the person, when launchd didn't take what it was given. */
export const refusalOf = (answer: LaunchctlResult | null): string =>
  answer && !answer.ok ? answer.stderr.trim() || 'macOS refused the timer.' : ''

/**
 * An agent names the Node.js that installed it, which the next update may delete, and that day's PATH. So each start of
 * the application renews those that run its scripts.
 */
export async function renewLaunchAgents(
  { home, scripts, ...runtime }: { home: string; scripts: string; nodeBin: string; path: string },
  launchctl: Launchctl,
): Promise<void> {
  const folder = launchAgentsFolder(home)
  for (const name of (await readdir(folder).catch(ifMissing)) ?? []) {
    if (!name.endsWith('.plist')) continue
    const path = join(folder, name)
    const installed = await readTextOrEmpty(path)
    const plist = renewedPlist(installed, scripts, runtime)
    if (plist === installed) continue
    await install({ home, label: name.slice(0, -'.plist'.length), path, plist }, false, launchctl)
  }
}

async function install(agent: AgentFile, isLoading: boolean, launchctl: Launchctl) {
  const { home, label, path, plist } = agent
  const held = await launchctl.print(label)
  if ((await readTextOrEmpty(path)) === plist) return isLoading ? load(agent, launchctl) : null
  if (held.ok && /^\s*pid = \d/m.test(held.stdout))
    return { ok: false, status: null, stdout: '', stderr: UNDER_WAY }

  // launchd makes no folder for the logs.
  for (const file of [path, launchAgentLogs(home, label).out]) await mkdir(dirname(file), { recursive: true })
  await writeFileAtomic(path, plist)
  if (held.ok) await letGo(label, launchctl)
  return held.ok || isLoading ? launchctl.bootstrap(path) : null
}

async function load({ label, path }: AgentFile, launchctl: Launchctl): Promise<LaunchctlResult> {
  const held = await launchctl.print(label)
  return held.ok ? { ...held, stdout: '' } : launchctl.bootstrap(path)
}

/** launchd refuses the same label until the old job is gone, which may take a moment. */
async function letGo(label: string, launchctl: Launchctl): Promise<void> {
  await launchctl.bootout(label)
  for (let looks = 0; looks < 20 && (await launchctl.print(label)).ok; looks++) await sleep(100)
}
