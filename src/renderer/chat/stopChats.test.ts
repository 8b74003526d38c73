import { expect, onTestFinished, test, vi } from 'vitest'
import { createFakeMain } from '../../../test/page/fakeMain'
import { createChats } from '../chat/model/createChats'
import type { Workbench } from '../frame'
import { stopChatsOf } from './stopChats'

test('a reply ends also when another window stops it, and what waits behind it begins nothing', async () => {
  const main = createFakeMain()
  function openWindow(id: number) {
    const chats = createChats(main.openWindow(id))
    onTestFinished(chats.close)
    return { chats, stopChats: stopChatsOf({ chats } as Workbench) }
  }
  const [one, two] = [openWindow(1), openWindow(2)]
  for (const text of ['Sow beans', 'Then peas']) void one.chats.send(text, [], 'p', 'task_p_a1')
  await vi.waitUntil(() => main.turns[0])
  two.stopChats(['task_p_a1'])
  await expect.poll(() => main.turns[0]?.stoppedBy).toBeDefined()
  main.turns[0]?.end()
  const { state } = one.chats
  await expect.poll(() => state.getState().runningThreads.size).toBe(0)
  expect(state.getState().queuedByThread.task_p_a1).toMatchObject([{ text: 'Then peas', isLeftOver: true }])
})
