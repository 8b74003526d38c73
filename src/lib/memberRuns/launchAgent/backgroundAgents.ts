/** Members' launch agents as the application sees them. Changes go through the script that a person can also run. */

import { createKeyedQueue } from '../../base/async/keyedQueue'
import { messageOf } from '../../base/errors'
import { pathExistsAsync } from '../../base/files/fileProbes'
import { isRecord } from '../../base/json/json'
import { parseLastJsonLine } from '../../base/json/trailingJson'
import type { AgentPathEnv } from '../../base/process/agentPathEnv'
import type { ScriptLauncher } from '../../base/process/scriptLauncher'
import { DEFAULT_MEMBER_ALWAYS_ON_INTERVAL_MINUTES } from '../../members/roster/alwaysOnState'
import { type AgentPlace, memberAlwaysOnAgent } from './memberAlwaysOnAgent'

const SCRIPT = 'member-launch-agent'

export interface BackgroundAgentsNeeds {
  place: AgentPlace
  scripts: Pick<ScriptLauncher, 'scriptPath' | 'captureScript'>
  agentPathEnv: AgentPathEnv
}

export type AgentAnswer = { ok: boolean; error?: string; note?: string; [detail: string]: unknown }

export type BackgroundAgents = ReturnType<typeof createBackgroundAgents>

export function createBackgroundAgents({ place, scripts, agentPathEnv }: BackgroundAgentsNeeds) {
  const inTurn = createKeyedQueue()

  async function runAgentScript(root: string, args: string[]): Promise<AgentAnswer> {
    if (!(await pathExistsAsync(scripts.scriptPath(SCRIPT))))
      return { ok: false, error: `${SCRIPT} script not found` }
    const run = await scripts.captureScript(SCRIPT, args, {
      cwd: root,
      env: { ...agentPathEnv(), NODE_NO_WARNINGS: '1' },
      timeoutMs: 20_000,
      maxOutput: 100_000,
    })
    const answer = parseLastJsonLine(run.stdout)
    if (isRecord(answer)) return { ...answer, ok: answer.ok === true }
    return { ok: false, error: (run.stderr.trim() || run.error || 'launch agent sync failed').slice(0, 300) }
  }

  return {
    async agentStatus(root: string, slug: string) {
      const { supported, plistPath } = memberAlwaysOnAgent(place, root, slug)
      return { agentSupported: supported, agentInstalled: await pathExistsAsync(plistPath) }
    },

    /** Never rejects. Calls for one agent run in their order, so that a quick on and off ends as off. */
    syncMemberAlwaysOnAgent(
      root: string,
      slug: string,
      { on, intervalMinutes }: { on: boolean; intervalMinutes?: number },
    ): Promise<AgentAnswer> {
      const minutes = String(intervalMinutes ?? DEFAULT_MEMBER_ALWAYS_ON_INTERVAL_MINUTES)
      const change = on
        ? ['--install', '--load', '--interval-minutes', minutes, '--run-at-load']
        : ['--uninstall', '--unload']
      return inTurn(memberAlwaysOnAgent(place, root, slug).label, () =>
        runAgentScript(root, ['--project', root, '--member', slug, ...change]),
      ).catch(error => ({ ok: false, error: messageOf(error) }))
    },
  }
}
