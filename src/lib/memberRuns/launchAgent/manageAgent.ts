/** Installs, loads, unloads, removes or only reports a member's launch agent, and leaves a receipt of it. */
import { resolve } from 'node:path'
import { environmentForJobs } from '../../application/settings'
import { type Fields, textOf } from '../../base/json/fields'
import { changeLaunchAgent } from '../../base/process/changeLaunchAgent'
import { createLaunchctl, launchAgentPlist } from '../../base/process/launchAgent'
import type { ScriptLauncher } from '../../base/process/scriptLauncher'
import { DEFAULT_MEMBER_ALWAYS_ON_INTERVAL_MINUTES } from '../../members/roster/alwaysOnState'
import { backgroundWorkNote } from '../../projects/protectedFolders'
import { type AgentPlace, memberAlwaysOnAgent } from './memberAlwaysOnAgent'
import { memberFromArguments, numberAtLeast, writeAgentReceipt } from './scriptParts'

const KIND = 'member-launch-agent'
/** The result names the first given. */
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
  const runner = needs.scriptCommand(
    'member-always-on-runner',
    ['--project', project, '--member', member, '--max-wall', String(maxWallSeconds)],
    environmentForJobs(env),
  )
  const plist = launchAgentPlist({
    ...asked,
    label,
    programArguments: [runner.command, ...runner.args],
    environment: runner.env as Record<string, string>,
    home,
  })
  if (values['print-plist']) needs.print(plist)

  const { installed, loaded, loadedStatus, launchctl, refusal } = await changeLaunchAgent(
    { home, label, path: plistPath, plist },
    step => values[step],
    createLaunchctl(agent.launchctlProgram),
  )
  const result = {
    ok: true,
    supported: true,
    action: ACTIONS.find(name => values[name]) ?? 'status',
    member,
    label,
    plistPath,
    installed: installed !== null,
    intervalMinutes: installed?.intervalMinutes ?? asked.intervalMinutes,
    runAtLoad: installed?.runAtLoad ?? asked.runAtLoad,
    loaded,
    launchctl,
    note:
      refusal || (installed ? backgroundWorkNote([project, runner.args[0]!], home, machine.platform) : ''),
  }
  const receiptPath = await writeAgentReceipt(project, KIND, {
    kind: KIND,
    ...result,
    projectPath: project,
    home,
    installedMember: installed?.valueAfter('--member') ?? member,
    maxWallSeconds: Number(installed?.valueAfter('--max-wall')) || maxWallSeconds,
    loadedStatus,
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
