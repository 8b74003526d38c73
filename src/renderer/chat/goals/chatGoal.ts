/** Which goal a chat has, and how it is told. */
import type { CodexThreadGoal, GoalProvider, Message } from '../../../types'
import { GOAL_COMPLETION_CONDITION } from '../model/goalCommand'
import { goalChipTone } from '../thread/goalChipTone'

/**
 * The newest that an engine has reported or the person has given. An engine that was ended in the middle couldn't say that
 * it no longer pursues its goal: that rests until the next message. One that none reported is pursued while its turn runs.
 */
export function currentGoal(messages: readonly Message[], isRunning: boolean): CodexThreadGoal | undefined {
  const place = messages.findLastIndex(({ codexGoal, commandCard }) => codexGoal || commandCard)
  const { codexGoal, commandCard } = messages[place] ?? {}
  if (codexGoal?.status === 'active' && !isRunning) return { ...codexGoal, status: 'paused' }
  if (codexGoal || !commandCard) return codexGoal
  const isItsTurn = isRunning && !messages.slice(place + 1).some(({ role }) => role === 'user')
  const { objective, provider } = commandCard
  return { threadId: '', objective, provider, status: isItsTurn ? 'active' : 'unknown' }
}

/** Engines report an objective with the words that stood before it. */
export function goalObjectiveText(text: string): string {
  const place = text.indexOf(GOAL_COMPLETION_CONDITION)
  return (place < 0 ? text : text.slice(place + GOAL_COMPLETION_CONDITION.length)).trim()
}

export const goalProviderLabel = (provider?: GoalProvider): string =>
  provider === 'claude' ? 'Claude' : 'Codex'

export function codexGoalStatusTone(status: string) {
  const tone = goalChipTone({ status }, true)
  return tone === 'warning' ? 'attention' : tone
}
