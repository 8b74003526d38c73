import { trimmedTextOf } from '../../base/json/fields'

/** How hard Claude can be asked to think, from the least to the most. */
export const CLAUDE_THINKING_EFFORTS = ['low', 'medium', 'high', 'xhigh', 'max'] as const

export type ClaudeThinkingEffort = (typeof CLAUDE_THINKING_EFFORTS)[number]

export function normalizeClaudeThinkingEffort(value: unknown): ClaudeThinkingEffort {
  const asked = trimmedTextOf(value).toLowerCase()
  return CLAUDE_THINKING_EFFORTS.find(effort => effort === asked) ?? 'medium'
}
