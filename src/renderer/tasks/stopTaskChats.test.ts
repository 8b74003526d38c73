import { expect, onTestFinished, test, vi } from 'vitest'
import { createFakeMain } from '../../../test/page/fakeMain'
import { createChats } from '../chat/model/createChats'
import type { Workbench } from '../frame'
import { stopTaskChatsOf } from './stopTaskChats'

test('the work on a task ends also when another window stops it', async () => {
  const main = createFakeMain()
  function openWindow(id: number) {
    const chats = createChats(main.openWindow(id))
    onTestFinished(chats.close)
    return { chats, stopTaskChats: stopTaskChatsOf({ chats } as Workbench) }
  }
  const [one, two] = [openWindow(1), openWindow(2)]
  void one.chats.send('Sow beans', [], 'p', 'task_p_a1')
  await vi.waitUntil(() => main.turns[0])
  two.stopTaskChats(['task_p_a1'])
  await expect.poll(() => main.turns[0]?.stoppedBy).toBeDefined()
})
