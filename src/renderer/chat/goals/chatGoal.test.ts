import { expect, test } from 'vitest'
import type { Message } from '../../../types'
import { currentGoal } from './chatGoal'

test('a goal rests when its engine is gone, whatever the engine said last', () => {
  const codexGoal = { threadId: 'c1', objective: 'Ship it', status: 'active' }
  const reply: Message = { id: 'm1', role: 'assistant', text: 'On it.', createdAt: 1, codexGoal }
  const statusOf = (message: Message, isRunning: boolean) => currentGoal([message], isRunning)?.status
  expect([statusOf(reply, true), statusOf(reply, false)]).toEqual(['active', 'paused'])
  const reached = { ...reply, codexGoal: { ...codexGoal, status: 'complete' } }
  expect(statusOf(reached, false)).toBe('complete')
})
