import { expect, test } from 'vitest'
import type { CodexThreadGoal, Message } from '../../types'
import { reconcileCodexGoals } from './codexGoals'

const goal: CodexThreadGoal = {
  threadId: 'c1',
  objective: 'Ship it',
  status: 'active',
  createdAt: 1_700_000_000,
  updatedAt: 1_700_000_100,
}
const message = (codexGoal: CodexThreadGoal, statusLabel = 'Pursuing goal'): Message => ({
  id: 'm1',
  role: 'assistant',
  createdAt: 1,
  statusLabel,
  codexGoal,
})

test('news of a goal reaches its message, also when one side counts in milliseconds', () => {
  const news = { ...goal, status: 'blocked', createdAt: goal.createdAt! * 1000 + 123, tokensUsed: 5 }
  const saved = [message(goal), message(goal, 'Waiting for you')]
  const [card, ownLabel] = reconcileCodexGoals(saved, [news])
  expect(card).toMatchObject({ statusLabel: 'Goal blocked', codexGoal: { status: 'blocked', tokensUsed: 5 } })
  expect(ownLabel).toMatchObject({ statusLabel: 'Waiting for you', codexGoal: { status: 'blocked' } })
})

test.each<[string, Partial<CodexThreadGoal>, Partial<CodexThreadGoal>]>([
  ['it is complete', { status: 'complete' }, { status: 'active' }],
  ['the news is older', {}, { status: 'paused', updatedAt: goal.updatedAt! - 1 }],
  ['it is a Claude goal', { provider: 'claude' }, { status: 'paused' }],
  ['it is another goal', {}, { status: 'paused', objective: 'Something else' }],
])('the very same list comes back when nothing may change: %s', (_, saved, news) => {
  const messages = [message({ ...goal, ...saved })]
  expect(reconcileCodexGoals(messages, [{ ...goal, ...news }])).toBe(messages)
})
