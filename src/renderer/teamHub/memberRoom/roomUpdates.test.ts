import { expect, onTestFinished, test, vi } from 'vitest'
import { createFakeMain } from '../../../../test/page/fakeMain'
import { createChats } from '../../chat/model/createChats'
import { createRoomUpdates } from './roomUpdates'

test('a room hears of its task’s turn, and once more when the task ends, while another window talks there', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const main = createFakeMain()
  const task = { id: 'a1', title: 'Sow beans', status: 'claimed', result: 'Two rows.' }
  const usual = main.openWindow(1)
  const readTaskProjection = vi.fn().mockResolvedValue({ projection: { tasks: [task] } })
  const bridge = { ...usual.bridge, readTaskProjection }
  const chats = createChats({ ...usual, hooks: () => [{ turnSaved: updates.report }] })
  const others = createChats(main.openWindow(2))
  onTestFinished(chats.close)
  onTestFinished(others.close)
  const updates = createRoomUpdates({ bridge, chats, projects: { find: () => ({ path: '/p' }) } })
  await chats.loadThreads('p')
  const link = { taskId: 'a1', title: 'Sow beans' }
  const room = chats.newThread('p', { teamMember: 'ada', linkedTasks: [link] })
  const roomTexts = () => main.saved.get(room)?.messages.map(({ text }) => text)
  await vi.waitUntil(roomTexts)
  const leave = chats.showThread('p', room)
  leave()

  others.showThread('p', room)
  void others.send('How is it going?', [], 'p', room)
  const talk = await vi.waitUntil(() => main.turns[0])
  void chats.send('Sow', [], 'p', 'task_p_a1', {
    nuvroContext: { linkedTasks: [{ ...link, sourceThreadId: room }] },
    taskContext: { projectPath: '/p', taskId: 'a1' },
  })
  const turn = await vi.waitUntil(() => main.turns[1])
  turn.say({ type: 'result', result: 'Sowing.' })
  turn.end()
  await vi.advanceTimersByTimeAsync(5000)
  talk.say({ type: 'result', result: 'Well.' })
  talk.end()
  await vi.advanceTimersByTimeAsync(5000)
  const said = ['How is it going?', 'Well.', 'Sowing.']
  expect(roomTexts()).toEqual(said)

  task.status = 'done'
  await vi.advanceTimersByTimeAsync(150_000)
  said.push('The work finished.\nTwo rows.\nI am ready for the next step.')
  expect(roomTexts()).toEqual(said)
  expect(others.state.getState().messagesByThread[room]?.map(({ text }) => text)).toEqual(said)
})
