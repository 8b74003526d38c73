import { expect, onTestFinished, test, vi } from 'vitest'
import { createFakeMain } from '../../../../test/page/fakeMain'
import { createChats } from '../../chat/model/createChats'
import { createRoomUpdates } from './roomUpdates'

test('a room hears of its task’s turn, and once more when the task ends', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const main = createFakeMain()
  const task = { id: 'a1', title: 'Sow beans', status: 'claimed', result: 'Two rows.' }
  const bridge = { readTaskProjection: vi.fn().mockResolvedValue({ projection: { tasks: [task] } }) }
  const chats = createChats({ ...main.openWindow(1), hooks: () => [{ turnSaved: updates.report }] })
  onTestFinished(chats.close)
  const updates = createRoomUpdates({ bridge, chats, projects: { find: () => ({ path: '/p' }) } })
  await chats.loadThreads('p')
  const link = { taskId: 'a1', title: 'Sow beans' }
  const room = chats.newThread('p', { teamMember: 'ada', linkedTasks: [link] })
  const told = () => main.saved.get(room)?.messages.map(({ text }) => text)

  void chats.send('Sow', [], 'p', 'task_p_a1', {
    nuvroContext: { linkedTasks: [{ ...link, sourceThreadId: room }] },
    taskContext: { projectPath: '/p', taskId: 'a1' },
  })
  const turn = await vi.waitUntil(() => main.turns[0])
  turn.say({ type: 'result', result: 'Sowing.' })
  turn.end()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(told()).toEqual(['Sowing.'])

  task.status = 'done'
  await vi.advanceTimersByTimeAsync(150_000)
  expect(told()).toEqual(['Sowing.', 'The work finished.\nTwo rows.\nI am ready for the next step.'])
})
