import type { CodexThreadGoal, Message } from '../../types'

const LABELS = new Map<string | undefined, string>([
  ['active', 'Pursuing goal'],
  ['complete', 'Goal complete'],
  ['blocked', 'Goal blocked'],
  ['paused', 'Goal paused'],
  ['budgetLimited', 'Goal budget hit'],
  ['usageLimited', 'Goal usage limit reached'],
])

export const codexGoalDisplayLabel = (status: string | undefined): string =>
  LABELS.get(status) ?? 'Goal status unknown'

/** A goal's time in seconds; older chats hold milliseconds. */
const goalSeconds = (time: number | undefined): number | undefined =>
  time !== undefined && time >= 1e12 ? Math.floor(time / 1000) : time

/**
 * The messages with news of their goals. A complete goal stays complete, older news changes nothing, and Claude's
 * goals aren't Codex's to change. Without a change it is the very same list.
 */
export function reconcileCodexGoals(messages: Message[], updates: readonly CodexThreadGoal[]): Message[] {
  const news = new Map(updates.map(goal => [keyOf(goal), goal]))
  let changed = false
  const reconciled = messages.map(message => {
    const goal = message?.role === 'assistant' ? message.codexGoal : undefined
    const update = goal && news.get(keyOf(goal))
    if (!update || !mayChange(goal, update)) return message
    changed = true
    const hadLabelOfStatus = message.statusLabel === codexGoalDisplayLabel(goal.status)
    return {
      ...message,
      codexGoal: { ...goal, ...update },
      ...(hadLabelOfStatus && { statusLabel: codexGoalDisplayLabel(update.status) }),
    }
  })
  return changed ? reconciled : messages
}

const keyOf = ({ threadId, objective, createdAt }: CodexThreadGoal) =>
  JSON.stringify([threadId, objective, goalSeconds(createdAt)])

function mayChange(goal: CodexThreadGoal, update: CodexThreadGoal): boolean {
  if (goal.provider === 'claude' || goal.status === 'complete' || goal.status === update.status) return false
  const [known, reported] = [goalSeconds(goal.updatedAt), goalSeconds(update.updatedAt)]
  return Boolean(goal.createdAt) && (!known || !reported || reported >= known)
}
