/** The launch agent that keeps one member of one project working while the application is closed: its name and its place. */
import { basename, resolve } from 'node:path'
import { readSettings } from '../../application/settings'
import type { Machine } from '../../base/machine'
import { agentSlugPart, hashString, launchAgentPath } from '../../base/process/launchAgent'

export interface AgentPlace {
  home: string
  env: NodeJS.ProcessEnv
  machine: Machine
}

export function memberAlwaysOnAgent({ home, env, machine }: AgentPlace, projectPath: string, slug: string) {
  const project = resolve(projectPath)
  const label = [
    readSettings(env).launchAgentPrefix,
    'member-always-on',
    agentSlugPart(basename(project), 'member'),
    agentSlugPart(slug, 'member'),
    hashString(project),
  ].join('.')
  const platform = env.MEMBER_LAUNCH_AGENT_PLATFORM_OVERRIDE || machine.platform
  return {
    label,
    plistPath: launchAgentPath(home, label),
    supported: platform === 'darwin' || Boolean(env.MEMBER_LAUNCHCTL_BIN),
    launchctlProgram: env.MEMBER_LAUNCHCTL_BIN || machine.program('launchctl'),
  }
}
