/**
 * Agents and self-tests start copies of the application that write to the person's own telemetry log. This module
 * detects such a copy, so that its lines can be marked.
 */

export interface AgentRun {
  agentRun: boolean
  /** How the copy was recognized; empty for a person's own launch. */
  reason: 'explicit' | 'worktree' | 'sandbox' | 'smoke' | ''
}

export interface AgentRunSigns {
  /** The folder that the application's main code runs from. */
  appPath: string
  env: NodeJS.ProcessEnv
}

const AGENT_WORKTREE = /[\\/](\.agent-worktrees|agent-work-trees|agent-trees|\.claude[\\/]worktrees)[\\/]/
const SELF_TEST_VARIABLE = /^TARQUEN_[A-Z0-9_]*SMOKE[A-Z0-9_]*$/

export function detectAgentRun({ appPath, env }: AgentRunSigns): AgentRun {
  if (env.TARQUEN_AGENT_RUN !== undefined) {
    return { agentRun: isSignalOn(env.TARQUEN_AGENT_RUN), reason: 'explicit' }
  }
  if (AGENT_WORKTREE.test(appPath)) return { agentRun: true, reason: 'worktree' }
  if (isSignalOn(env.CODEX_SANDBOX)) return { agentRun: true, reason: 'sandbox' }
  if (Object.keys(env).some(name => SELF_TEST_VARIABLE.test(name) && isSignalOn(env[name]))) {
    return { agentRun: true, reason: 'smoke' }
  }
  return { agentRun: false, reason: '' }
}

/** Anything but a clear no counts as yes, even "off": a needlessly hidden copy is better than a window in the way. */
export const isSignalOn = (value = '') => !['', '0', 'false', 'no'].includes(value.trim().toLowerCase())
