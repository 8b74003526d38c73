/**
 * Installs, loads and removes launch agents. launchd keeps what it once loaded, whatever becomes of the file, so a change
 * is carried through to it: what is installed is what runs. It also loads every file of the folder at the next login, so
 * one that the person hasn't loaded, or has unloaded, is kept from that.
 */
import { mkdir, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { sleep } from '../async/sleep'
import { writeFileAtomic } from '../files/writeFileAtomic'
import {
  type InstalledLaunchAgent,
  type Launchctl,
  type LaunchctlResult,
  launchAgentLogs,
  readLaunchAgent,
} from './launchAgent'

export type AgentStep = 'install' | 'uninstall' | 'load' | 'unload'

export interface AgentFile {
  home: string
  label: string
  path: string
  plist: string
}

/** How things stand afterwards. */
export interface ChangedAgent {
  installed: InstalledLaunchAgent | null
  loaded: boolean
  loadedStatus: number | null
  /** What launchd said to the change. Null where it wasn't asked for one. */
  launchctl: LaunchctlResult | null
  /** For the person, when launchd didn't take what it was given. */
  refusal: string
}

const UNDER_WAY = 'A run is under way, which a change would end. Try again when it is over.'
const REFUSED = 'macOS refused to change the timer for work while Nuvro is closed'
const LET_GO_MS = 2000
/** launchd's answer also for a program that the person has switched off. */
const INPUT_OUTPUT_ERROR = 5

/** An installation wins over a removal, and loading over unloading. Without a step it only looks. */
export async function changeLaunchAgent(
  agent: AgentFile,
  isAsked: (step: AgentStep) => unknown,
  launchctl: Launchctl,
): Promise<ChangedAgent> {
  const answer = await change(agent, isAsked, launchctl)
  const [installed, held] = await Promise.all([readLaunchAgent(agent.path), launchctl.print(agent.label)])
  return {
    installed,
    loaded: held.ok,
    loadedStatus: held.status,
    launchctl: answer,
    // What wasn't loaded can't be unloaded, which is no refusal.
    refusal: installed && (held.ok || !isAsked('unload')) ? refusalOf(answer) : '',
  }
}

async function change(
  agent: AgentFile,
  isAsked: (step: AgentStep) => unknown,
  launchctl: Launchctl,
): Promise<LaunchctlResult | null> {
  const { label, path } = agent
  if (isAsked('install')) return install(agent, Boolean(isAsked('load')), launchctl)
  if (isAsked('uninstall')) {
    const unloaded = isAsked('unload') ? await letGo(label, launchctl) : null
    await rm(path, { force: true })
    return unloaded
  }
  if (isAsked('load')) return load(agent, await launchctl.print(label), launchctl)
  if (!isAsked('unload')) return null
  await launchctl.disable(label)
  return letGo(label, launchctl)
}

async function install(agent: AgentFile, isLoading: boolean, launchctl: Launchctl) {
  const { label, path, plist } = agent
  const held = await launchctl.print(label)
  if (!held.ok && !isLoading) await launchctl.disable(label)
  const answer =
    (await readLaunchAgent(path))?.plist === plist ? null : await replaceAgent(agent, held, launchctl)
  return answer ?? (isLoading ? load(agent, held, launchctl) : null)
}

async function load(
  { label, path }: AgentFile,
  held: LaunchctlResult,
  launchctl: Launchctl,
): Promise<LaunchctlResult> {
  if (held.ok) return { ...held, stdout: '' }
  await launchctl.enable(label)
  return launchctl.bootstrap(path)
}

/**
 * Writes the file, and has launchd run that instead of what it held. Answers what launchd said, or null where it held
 * nothing. A file that says what doesn't run would pass for installed the next time, so the old one has to go first.
 */
export async function replaceAgent(
  { home, label, path, plist }: AgentFile,
  held: LaunchctlResult,
  launchctl: Launchctl,
): Promise<LaunchctlResult | null> {
  if (held.ok) {
    if (/^\s*pid = \d/m.test(held.stdout)) return { ok: false, status: null, stdout: '', stderr: UNDER_WAY }
    const answer = await letGo(label, launchctl)
    if (!answer.ok && (await launchctl.print(label)).ok) return answer
  }
  // launchd makes no folder for the logs.
  for (const file of [path, launchAgentLogs(home, label).out]) await mkdir(dirname(file), { recursive: true })
  // launchd refuses files writable by others.
  await writeFileAtomic(path, plist, { mode: 0o644 })
  return held.ok ? loadAgain(path, launchctl) : null
}

/** A job that runs is ended first, which may take longer than launchd's answer. */
async function letGo(label: string, launchctl: Launchctl): Promise<LaunchctlResult> {
  const answer = await launchctl.bootout(label)
  const giveUpAt = Date.now() + LET_GO_MS
  while ((await launchctl.print(label)).ok) {
    if (Date.now() > giveUpAt) return { ...answer, ok: false }
    await sleep(100)
  }
  return answer
}

/** For a moment after it has let a job go, launchd may refuse the next of that label. */
async function loadAgain(path: string, launchctl: Launchctl): Promise<LaunchctlResult> {
  let answer = await launchctl.bootstrap(path)
  for (let tries = 0; tries < 5 && !answer.ok && answer.status !== null; tries++) {
    await sleep(400)
    answer = await launchctl.bootstrap(path)
  }
  return answer
}

function refusalOf(answer: LaunchctlResult | null): string {
  if (!answer || answer.ok) return ''
  const { status, stderr } = answer
  if (stderr === UNDER_WAY) return UNDER_WAY
  const wayOut =
    status === INPUT_OUTPUT_ERROR
      ? ' See whether "node" is allowed in System Settings, under Login Items.'
      : ''
  return `${REFUSED} (${stderr.trim() || 'no reason given'}).${wayOut}`
}
