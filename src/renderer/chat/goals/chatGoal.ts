/** Which goal a chat has, and how it is told. */
import type { CodexThreadGoal, GoalProvider, Message } from '../../../types'
import { GOAL_COMPLETION_CONDITION } from '../model/goalCommand'
import { goalChipTone } from '../thread/goalChipTone'

/**
 * The newest goal that an engine has reported or the person has given. Without a turn, an active one counts as paused:
 * an engine that was ended couldn't say so. A goal that no engine has reported is active while its turn runs.
 */
export function currentGoal(messages: readonly Message[], isRunning: boolean): CodexThreadGoal | undefined {
  const index = messages.findLastIndex(({ codexGoal, commandCard }) => codexGoal || commandCard)
  const { codexGoal, commandCard } = messages[index] ?? {}
  if (codexGoal?.status === 'active' && !isRunning) return { ...codexGoal, status: 'paused' }
  if (codexGoal || !commandCard) return codexGoal
  const isItsTurn = isRunning && !messages.slice(index + 1).some(({ role }) => role === 'user')
  const { objective, provider } = commandCard
  return { threadId: '', objective, provider, status: isItsTurn ? 'active' : 'unknown' }
}

/** Cuts the words that an engine's report puts before the objective. */
export function goalObjectiveText(text: string): string {
  const index = text.indexOf(GOAL_COMPLETION_CONDITION)
  return (index < 0 ? text : text.slice(index + GOAL_COMPLETION_CONDITION.length)).trim()
}

export const goalProviderLabel = (provider?: GoalProvider): string =>
  provider === 'claude' ? 'Claude' : 'Codex'

export function codexGoalStatusTone(status: string) {
  const tone = goalChipTone({ status }, true)
  return tone === 'warning' ? 'attention' : tone
}
