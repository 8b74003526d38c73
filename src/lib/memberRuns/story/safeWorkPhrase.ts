/** A member tells of its work in everyday words. What its engine wrote is shown only when it is free of shop talk. */
import { oneLine } from '../../base/text/plainText'

export const FORBIDDEN_STORY_WORDS = [
  ...['tick', 'runtime', 'session', 'orchestration', 'proof', 'pipeline', 'state', 'task id'],
  ...['execution engine', 'stage', 'triage', 'delegate'],
]

const JARGON_PATTERNS = [
  new RegExp(`\\b(?:${FORBIDDEN_STORY_WORDS.join('|')})s?\\b`, 'i'),
  /\b[A-Z]{2,6}-\d+\b/,
  /\b(?:test(?:s|ed|ing)?|commit(?:s|ted)?|branch|merged?|pull request|pr|repo|repository|regex|gates?)\b/i,
  /\b(?:verifier|receipts?|sandbox|worktree|subagent|agent|worker|spawn(?:ed)?|orchestrator|schema)\b/i,
  /\b(?:fingerprint|telemetry|projection|git|json|cli|sql|api|ipc|node|npm|[cm]js|tsx?)\b/i,
  /[`|<>{}]/,
  /--[a-z]/i,
  /\S\/\S+\.\w{1,5}\b/,
  /https?:\/\//i,
]

/** The text on one line; empty when it is shop talk. */
export function safeWorkPhrase(value: unknown, limit = 260): string {
  const phrase = oneLine(String(value ?? ''), limit)
  return JARGON_PATTERNS.some(pattern => pattern.test(phrase)) ? '' : phrase
}
