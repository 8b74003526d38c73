import { expect, test, vi } from 'vitest'
import { aTask, hubOf } from '../../../../test/support/teamHub'
import type { Message } from '../../../types'
import { openHubSelection, type SelectionNeeds } from './hubSelection'

test('a row that stands for several tasks opens one of them, with the briefing on that one', async () => {
  const task = (id: string, tag?: string) => aTask({ id, title: `Task ${id}`, tag, status: 'failed' })
  const model = hubOf({ tasks: [task('a'), task('b', 'goal')] })
  const said: Message[] = []
  const editMessages: SelectionNeeds['chats']['editMessages'] = async (_project, _chat, edit) =>
    void said.push(...edit([]))
  const ensureTaskThread = vi.fn(async () => ({ threadId: 't' }))
  await openHubSelection(['task:b', 'task:a'], {
    model,
    navigation: { state: { getState: () => ({ place: {} }) }, go() {} },
    chats: { editMessages },
    desks: { ensureTaskThread },
  } as unknown as SelectionNeeds)
  expect(ensureTaskThread).toHaveBeenCalledWith('p', { taskId: 'a', taskTitle: 'Task a' })
  expect(said[0]?.text).toContain('Next move: Task a\n')
})
