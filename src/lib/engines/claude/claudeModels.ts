import { trimmedTextOf } from '../../base/json/fields'

/** The model that each family offers now. Ids of older ones live on in saved chats and settings. */
const CURRENT_MODELS = new Map([
  ['opus', 'claude-opus-5-5'],
  ['sonnet', 'claude-sonnet-5-5'],
  ['fable', 'claude-fable-5-1'],
  ['haiku', 'claude-haiku-5-5'],
])

/** The id to use for a Claude model: a retired one moves to its family's current one. */
export function currentClaudeModelId(id: string): string {
  const version = claudeModelVersion(id)
  const current = version && CURRENT_MODELS.get(version.family)
  const latest = current && claudeModelVersion(current)
  if (!version || !latest) return id
  const isOlder =
    version.major < latest.major || (version.major === latest.major && version.minor < latest.minor)
  return isOlder ? current : id
}

export const isRetiredClaudeModel = (id: string): boolean => currentClaudeModelId(id) !== id

/** The id of the model that a chat asks for; null when it can't be one. */
export function normalizeChatModel(value: unknown): string | null {
  const id = trimmedTextOf(value)
  return /^[a-z\d.:[\]-]{1,64}$/i.test(id) ? currentClaudeModelId(id) : null
}

export function claudeModelVersion(id: string) {
  const parts = /^claude-(fable|opus|sonnet|haiku)-(\d+)(?:-(\d{1,2}))?(?:-\d{8})?$/.exec(id)
  return parts && { family: parts[1]!, major: Number(parts[2]), minor: Number(parts[3] ?? 0) }
}
