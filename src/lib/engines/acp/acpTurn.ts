/** What is settled about a turn before any process is looked for. */
import type { AcpChatStartPayload, ClaudeAccountProfile } from '../../../types'
import { trimmedTextOf } from '../../base/json/fields'
import { normalizeClaudeThinkingEffort } from '../claude/claudeEfforts'
import { normalizeChatModel } from '../claude/claudeModels'
import { claudeChatLane } from './claude/claudeChatLane'
import type { CloudSeat } from './cloudProject'

export const CLAUDE_ACP = 'claude-acp'
export const ANTIGRAVITY = 'antigravity'

export interface TurnSettings {
  engineId: string
  threadId: string
  cwd: string
  resume: string | null
  needsSession?: boolean
  model: string | null
  /** For the log: whether the person asks for work or only how it stands. */
  lane: 'work' | 'local-status'
  cloud?: CloudSeat
  claude?: { profile: ClaudeAccountProfile; effort: string }
}

/** Only Claude and Antigravity are told a model. */
export async function engineSettingsOf(
  engineId: string,
  start: AcpChatStartPayload,
  { env, activeProfile }: { env: NodeJS.ProcessEnv; activeProfile: () => Promise<ClaudeAccountProfile> },
): Promise<Pick<TurnSettings, 'model' | 'lane' | 'claude'>> {
  if (engineId !== CLAUDE_ACP)
    return { model: (engineId === ANTIGRAVITY && trimmedTextOf(start.model)) || null, lane: 'work' }
  return {
    model: normalizeChatModel(start.model || env.TARQUEN_CHAT_MODEL),
    lane: claudeChatLane(start.userMessage),
    claude: { profile: await activeProfile(), effort: normalizeClaudeThinkingEffort(start.effort) },
  }
}

/**
 * A helper serves the turns that have its key; a change of any part takes a new one. A short question is no such change:
 * whatever Claude has left running would die with the old helper.
 */
export function acpProcessKey({ engineId, claude, model, cloud, threadId }: TurnSettings): string {
  const parts = [
    ...[engineId, claude?.profile.id, model, claude?.effort],
    ...[cloud?.workspaceId, cloud?.owner, threadId],
  ]
  return parts.map(part => part || 'default').join(':')
}
