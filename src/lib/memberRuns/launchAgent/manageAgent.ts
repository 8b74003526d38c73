/** Installs, loads, unloads, removes or only reports a member's launch agent, and leaves a receipt of it. */
import { rm } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { type Fields, textOf } from '../../base/json/fields'
import { createLaunchctl, launchAgentPlist, readLaunchAgent } from '../../base/process/launchAgent'
import type { ScriptLauncher } from '../../base/process/scriptLauncher'
import { DEFAULT_MEMBER_ALWAYS_ON_INTERVAL_MINUTES } from '../../members/roster/alwaysOnState'
import { mkdir } from '../../projects/ownFiles'
import { refuseOutside } from '../../projects/ownFolders'
import { runsFolder } from '../../projects/runsFolder'
import { type AgentPlace, memberAlwaysOnAgent } from './memberAlwaysOnAgent'
import { memberFromArguments, numberAtLeast, writeAgentReceipt } from './scriptParts'

const KIND = 'member-launch-agent'
/** The first that is asked for counts. */
const ACTIONS = ['install', 'uninstall', 'load', 'unload', 'print-plist'] as const

export interface ManageAgentNeeds extends AgentPlace {
  scriptCommand: ScriptLauncher['scriptCommand']
  print: (text: string) => void
}

/** Answers the result line. What launchd refuses is reported in it and is no failure. */
export async function manageMemberAgent(values: Fields, needs: ManageAgentNeeds): Promise<Fields> {
  const { env, machine } = needs
  const { project, slug: member, maxWallSeconds } = await memberFromArguments(values)
  const home = resolve(textOf(values.home) || needs.home)
  const { label, plistPath, ...agent } = memberAlwaysOnAgent({ home, env, machine }, project, member)
  if (!agent.supported) return reportUnsupported(project, member, label)

  const asked = {
    intervalMinutes: numberAtLeast(1, values['interval-minutes'], DEFAULT_MEMBER_ALWAYS_ON_INTERVAL_MINUTES),
    runAtLoad: Boolean(values['run-at-load']),
  }
  // launchd's own PATH finds no engine. Nothing else of this environment goes into the file: it may hold keys.
  const runner = needs.scriptCommand(
    'member-always-on-runner',
    ['--project', project, '--member', member, '--max-wall', String(maxWallSeconds)],
    env.PATH ? { PATH: env.PATH } : {},
  )
  const log = (stream: string) => join(runsFolder(project), `member-always-on-${member}.${stream}.log`)
  const plist = launchAgentPlist({
    ...asked,
    label,
    programArguments: [runner.command, ...runner.args],
    environment: runner.env as Record<string, string>,
    outLog: log('out'),
    errorLog: log('err'),
    workingDirectory: project,
  })
  if (values['print-plist']) needs.print(plist)

  const action = ACTIONS.find(name => values[name]) ?? 'status'
  const launchd = createLaunchctl(agent.launchctlProgram)
  if (action === 'install') {
    for (const folder of [dirname(plistPath), runsFolder(project)]) await mkdir(folder, { recursive: true })
    // launchd writes them, and follows any link.
    for (const stream of ['out', 'err']) await refuseOutside(log(stream))
    await writeFileAtomic(plistPath, plist)
  }
  const isLoading = values.load && action !== 'uninstall'
  const isUnloading = values.unload && action !== 'install'
  const launchctl = isLoading ? launchd.bootstrap(plistPath) : isUnloading ? launchd.bootout(label) : null
  if (action === 'uninstall') await rm(plistPath, { force: true })

  const installed = await readLaunchAgent(plistPath)
  const known = launchd.print(label)
  const result = {
    ok: true,
    supported: true,
    action,
    member,
    label,
    plistPath,
    installed: installed !== null,
    intervalMinutes: installed?.intervalMinutes ?? asked.intervalMinutes,
    runAtLoad: installed?.runAtLoad ?? asked.runAtLoad,
    loaded: known.ok,
    launchctl,
  }
  const receiptPath = await writeAgentReceipt(project, KIND, {
    kind: KIND,
    ...result,
    projectPath: project,
    home,
    installedMember: installed?.valueAfter('--member') ?? member,
    maxWallSeconds: Number(installed?.valueAfter('--max-wall')) || maxWallSeconds,
    loadedStatus: known.status,
  })
  return { ...result, receiptPath }
}

async function reportUnsupported(project: string, member: string, label: string) {
  const result = { ok: false, supported: false, member, label }
  const receiptPath = await writeAgentReceipt(project, KIND, {
    kind: KIND,
    ...result,
    action: 'status',
    error:
      'Always-on background runs need macOS LaunchAgents, which this system does not have. "Keep working" still runs while Nuvro is open.',
  })
  return { ...result, error: 'Always-on background runs are only supported on macOS.', receiptPath }
}
